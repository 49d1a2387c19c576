import { chatsAtWorkElsewhere, chatsAtWorkHere, whenOtherBrowsersAreKnown } from "#platform/windows/other-browsers.ts";
import { chatStore, messagesIn } from "./chat-store.ts";

const prefix = "daravor_chat_at_work/";

/** For as long as this window works in a chat. When it closes or crashes, it lets go of it. Gives back what ends it. */
export function holdChat(chatId: string): () => void {
  let release = () => {};
  const end = new Promise<void>((resolve) => (release = resolve));
  // Missing on addresses that the browser doesn't hold for secure, and refused where it forbids its store.
  navigator.locks?.request(prefix + chatId, () => end).catch(() => {});
  chatsAtWorkHere.update((chats) => [...chats, chatId]);
  void end.then(() => chatsAtWorkHere.update((chats) => chats.toSpliced(chats.indexOf(chatId), 1)));
  return release;
}

/** Finishes when no open window works in the chat. */
export async function whenChatIsFree(chatId: string): Promise<void> {
  await navigator.locks?.request(prefix + chatId, () => {}).catch(() => {});
  await whenOtherBrowsersAreKnown();
  const isFree = () => !chatsAtWorkElsewhere.getState().includes(chatId);
  if (isFree()) return;
  await new Promise<void>((resolve) => {
    const stop = chatsAtWorkElsewhere.subscribe(() => {
      if (!isFree()) return;
      stop();
      resolve();
    });
  });
}

/** The chats in which open windows are at work. */
export async function findChatsAtWork(): Promise<ReadonlySet<string>> {
  const [locks] = await Promise.all([navigator.locks?.query().catch(() => null), whenOtherBrowsersAreKnown()]);
  const names = (locks?.held ?? []).map(({ name = "" }) => name).filter((name) => name.startsWith(prefix));
  return new Set([...names.map((name) => name.slice(prefix.length)), ...chatsAtWorkElsewhere.getState()]);
}

/** Whether a reply is being written in the chat that isn't this window's. */
export function isOtherWindowReplying(chatId: string): boolean {
  // A council streams beside the chat's replies, and holds up none. What a phone's computer is at, that one heeds itself.
  const isReplying = messagesIn(chatId).slice(-4).some(({ isStreaming, planReviewCouncil, isAtHome }) => isStreaming && !planReviewCouncil && !isAtHome);
  return isReplying && !chatsAtWorkHere.getState().includes(chatId);
}

/** Finishes when nobody else writes in the chat, or the signal comes. */
export function whenOtherWindowHasReplied(chatId: string, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (!signal.aborted && isOtherWindowReplying(chatId)) return;
      stop();
      signal.removeEventListener("abort", look);
      resolve();
    };
    const stop = chatStore.subscribe(look);
    signal.addEventListener("abort", look);
    look();
  });
}
