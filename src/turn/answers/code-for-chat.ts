import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { codeAskedAt, findTabForCode, strangerToCode } from "#agent/browser/sign-in/code-asked-at.ts";
import { createId } from "#common/ids.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import { onBroadcast, sendBroadcast } from "#platform/windows/broadcast.ts";
import { sendChatMessage } from "../send-chat-message.ts";

interface Typed {
  ok: boolean;
  message: string;
}

/** A window that has the page says so at once. */
const answerMs = 1_000;
const typingMs = 30_000;

/** Whether the page that waits for the chat's code is another window's, as far as this one knows. */
export function isCodeAskedElsewhere(sessionId: string): boolean {
  return codeAskedAt.get(sessionId) === "" && isCodeAsked(sessionId);
}

function isCodeAsked(sessionId: string): boolean {
  return messagesIn(sessionId).at(-1)?.asksToSignIn === "code";
}

/** Types a one-time code into the page that has asked for it, in whichever window, and lets the chat's task go on there. It is kept nowhere. */
export async function typeCodeForChat(code: string, sessionId: string): Promise<Typed> {
  const typed = isCodeAskedElsewhere(sessionId) ? await typeElsewhere(code, sessionId) : null;
  return typed ?? typeHere(code, sessionId);
}

/** Gives back what ends it. */
export function takeCodesFromElsewhere(): () => void {
  return onBroadcast("daravor_code", (message) => {
    if (message.type !== "typed" || codeAskedAt.get(message.sessionId) === "") return;
    const { id, code, sessionId } = message;
    sendBroadcast("daravor_code", { type: "taken", id });
    void typeHere(code, sessionId).then((typed) => sendBroadcast("daravor_code", { type: "done", id, ...typed }));
  });
}

/** Null where no other window has the page any more. */
function typeElsewhere(code: string, sessionId: string): Promise<Typed | null> {
  const id = createId("code", 8);
  return new Promise((resolve) => {
    let patience = setTimeout(() => end(null), answerMs);
    const stopListening = onBroadcast("daravor_code", (message) => {
      if (message.type === "typed" || message.id !== id) return;
      if (message.type === "done") return end({ ok: message.ok, message: message.message });
      clearTimeout(patience);
      patience = setTimeout(() => end({ ok: false, message: "The window with the page that wants the code doesn't answer." }), typingMs);
    });
    const end = (typed: Typed | null) => {
      clearTimeout(patience);
      stopListening();
      resolve(typed);
    };
    sendBroadcast("daravor_code", { type: "typed", id, sessionId, code });
  });
}

async function typeHere(code: string, sessionId: string): Promise<Typed> {
  const { busySessionId } = chatStore.getState();
  const isOtherAtWork = busySessionId !== null && busySessionId !== sessionId;
  if (isOtherAtWork && !(await dockedBrowserAgent.detectActivePageAuthContext()).has2faPrompt) {
    return { ok: false, message: "Another task has the browser at the moment, and its page asks for no code. Type it once that is done." };
  }
  await turnToPageForCode(sessionId);
  const stranger = strangerToCode(sessionId, dockedBrowserAgent.currentUrl);
  if (stranger) return { ok: false, message: stranger };
  const typed = await dockedBrowserAgent.injectEphemeral2FACode(code, true);
  if (typed.ok && isCodeAsked(sessionId)) goOnWithCode(sessionId, "I have typed the one-time code into the page.");
  return typed;
}

/** The owner may have another page in front by now, such as his mailbox. */
export async function turnToPageForCode(sessionId: string): Promise<void> {
  const tab = findTabForCode(sessionId, dockedBrowserAgent);
  const isFree = chatStore.getState().busySessionId === null;
  if (tab && isFree && tab.id !== dockedBrowserAgent.activeTabId) await dockedBrowserAgent.switchTab(tab.id, { userInitiated: true });
}

/** A task that is still at work sees by itself what the site says now. */
export function goOnWithCode(sessionId: string, note: string): void {
  const hasAsked = messagesIn(sessionId).at(-1)?.role === "assistant";
  if (!hasAsked || chatStore.getState().busySessionId === sessionId) return;
  void sendChatMessage(note, undefined, { sessionId, ownersWords: "continue", compactDisplayLabel: "The code is in the page" });
}
