import { getShellBridge } from "#platform/shell/shell-bridge.ts";

const prefix = "daravor_chat_at_work/";
const otherBrowsersMs = 3_000;

/** For as long as this window works in a chat. When it closes or crashes, it lets go of it. Gives back what ends it. */
export function holdChat(chatId: string): () => void {
  let release = () => {};
  const end = new Promise<void>((resolve) => (release = resolve));
  // Missing on addresses that the browser doesn't hold for secure, and refused where it forbids its store.
  navigator.locks?.request(prefix + chatId, () => end).catch(() => {});
  return release;
}

/** Finishes when no open window works in the chat. */
export async function whenChatIsFree(chatId: string): Promise<void> {
  await navigator.locks?.request(prefix + chatId, () => {}).catch(() => {});
  while ((await findInOtherBrowsers()).includes(chatId)) await new Promise((resolve) => setTimeout(resolve, otherBrowsersMs));
}

/** The chats in which open windows are at work. */
export async function findChatsAtWork(): Promise<ReadonlySet<string>> {
  const [locks, inOtherBrowsers] = await Promise.all([navigator.locks?.query().catch(() => null), findInOtherBrowsers()]);
  const names = (locks?.held ?? []).map(({ name = "" }) => name).filter((name) => name.startsWith(prefix));
  return new Set([...names.map((name) => name.slice(prefix.length)), ...inOtherBrowsers]);
}

async function findInOtherBrowsers(): Promise<string[]> {
  return (await getShellBridge()?.pageStoreFindChatsAtWork?.().catch(() => [])) ?? [];
}
