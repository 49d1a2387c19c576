import { createId } from "#common/ids.ts";
import { isStopCommand } from "#common/prompts/stop-command.ts";
import { someNames } from "#common/text/some-names.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { chatsAreThere, chatStore, findSession, getCurrentChatSessionId, messagesIn } from "#conversation/session/chat-store.ts";
import { composerDraft, returnToComposer, takeDraft, type DraftContent } from "#conversation/session/composer-draft.ts";
import type { ContextPill } from "#conversation/session/context-pill.ts";
import { pastedBesideWords } from "#conversation/session/others-words.ts";
import { secretsAreFetched } from "#settings/settings-store.ts";
import type { SendChatOptions } from "#turn/send-chat-options.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { incomingFiles, isFor } from "../../attachments/ingest-files.ts";
import { handleInterfaceCommand } from "../../commands/interface-commands.ts";
import { holdsBackSecret } from "../../secure/secure-block.ts";
import { expandContextPills } from "../context/expand-context-pills.ts";
import { dismissNotice, runCommandHere } from "./composer-notice.ts";
import { outgoingMessages, takeBackOutgoingMessages, type OutgoingMessage } from "./outgoing-messages.ts";
import { composerRouteTarget, routePrefixes } from "./route-target.ts";

export type SendMessage = (text: string, attachments?: ChatAttachment[], options?: SendChatOptions) => void;

/** Typed like this they run here; with more words they go to the model. */
const typedCommand = /^\/(plan|act|compact|checkpoint|graph)$/i;

let lastDelivery: Promise<void> = Promise.resolve();

/**
 * Sends what stands in the text field to a chat, or does it at once where it is a command. False when it stays there.
 * The note is for the model alone.
 */
export function sendComposerContents(sessionId: string, onSend: SendMessage, note = ""): boolean {
  const draft = composerDraft.getState();
  const label = messageText(draft);
  if (!label || holdsBackSecret(draft.text.trim())) return false;
  const isTextOnly = draft.attachments.length === 0 && draft.pills.length === 0;
  if (isTextOnly && !note && runsAsCommand(label, sessionId)) {
    takeDraft();
    return true;
  }
  dismissNotice();
  const { isLoading } = chatStore.getState();
  // Then it goes to whichever chat comes on screen.
  const message = { ...takeDraft(), id: createId("out"), sessionId: isLoading ? "" : sessionId, label };
  // It would wait behind those that it is meant for.
  if (isTextOnly && isStopCommand(label)) takeBackOutgoingMessages();
  else tellOfLateFiles();
  const deliver = prepareDelivery(message, onSend, note);
  if (message.pills.length === 0 && outgoingMessages.getState().length === 0 && !isLoading) deliver("");
  else deliverWithContext(message, deliver);
  return true;
}

/** Else he would take the reply for an answer about them. */
function tellOfLateFiles(): void {
  const late = incomingFiles.getState().filter((file) => isFor(getCurrentChatSessionId(), file)).map(({ file }) => `“${file.name}”`);
  if (late.length > 0) showToast(`Sent without ${someNames(late, 3)}. Your next message takes along what is still being read.`, { tone: "waiting" });
}

/** The text that the chat shows of a message; "" when there is nothing to send. */
function messageText({ text, attachments, pills }: DraftContent): string {
  if (text.trim()) return text.trim();
  if (attachments.length > 0) {
    return `Please analyze the attached ${attachments.map(({ kind, name }) => `${kind} (${name})`).join(", ")}.`;
  }
  const aboutDiagnostics = pills.find(({ defaultPrompt }) => defaultPrompt)?.defaultPrompt;
  if (aboutDiagnostics) return aboutDiagnostics;
  return pills.length > 0 ? `Analyze ${pills.map(({ token }) => token).join(", ")}.` : "";
}

/** What of it the owner says himself. Whoever only presses Enter names none of his files, and one that he picks may be called by a whole sentence. */
function ownersWordsOf({ text, attachments, pills }: DraftContent): string {
  const isAboutDiagnostics = attachments.length === 0 && pills.some(({ defaultPrompt }) => defaultPrompt);
  const sentences = pills.filter(({ token }) => /\s/.test(token));
  return sentences.reduce((words, { token }) => words.replaceAll(token, "@file"), text).trim()
    || (isAboutDiagnostics ? "Fix the attached diagnostics." : "Analyze what is attached.");
}

/** What the chat lists under the message, folded. */
function pillSteps(pills: readonly ContextPill[]): string[] {
  return pills.flatMap(({ stepLines = [], token }) => (stepLines.length > 0 ? stepLines : [`📎 Attached ${token}`]));
}

function runsAsCommand(text: string, sessionId: string): boolean {
  const [, command] = typedCommand.exec(text) ?? [];
  if (!command) return handleInterfaceCommand(text) || goesOnReading(text, sessionId);
  void runCommandHere(command.toLowerCase());
  return true;
}

/** "Ready for Step 2?" was only said: the model doesn't know of it. */
function goesOnReading(text: string, sessionId: string): boolean {
  return botVoiceEngine.instructionalStepsQueue.length > 0 && botVoiceEngine.obeyTypedCommand(text, messagesIn(sessionId).at(-1)?.content ?? "");
}

/** Everything but the context is settled when the owner presses Enter. */
function prepareDelivery(message: OutgoingMessage, onSend: SendMessage, note: string) {
  const { text, pills, pastes, attachments, sessionId, label } = message;
  const target = composerRouteTarget.getState();
  const prefix = target ? routePrefixes[target] : "";
  const options: SendChatOptions = {
    sessionId,
    composed: { text, pills, ...(pastes && { pastes }) },
    ownersWords: ownersWordsOf(message),
    ...(pastes && { pasted: pastedBesideWords(text, pastes) }),
    ...((pills.length > 0 || prefix || note || !text.trim()) && { compactDisplayLabel: label, backgroundSteps: pillSteps(pills) }),
  };
  return (context: string) =>
    onSend(`${prefix}${label}${context}${note && `\n\n${note}`}`, attachments.length > 0 ? [...attachments] : undefined, options);
}

/** What is sent later doesn't overtake it. */
function deliverWithContext(message: OutgoingMessage, deliver: (context: string) => void): void {
  outgoingMessages.update((messages) => [...messages, message]);
  const context = studioIsReady().then(() =>
    expandContextPills(message.pills, message.sessionId || chatStore.getState().activeSessionId));
  lastDelivery = lastDelivery.then(async () => {
    const block = await context;
    if (!outgoingMessages.getState().includes(message)) return;
    outgoingMessages.update((messages) => messages.filter((other) => other !== message));
    // Its chat may have been deleted meanwhile. The first message of all has none yet.
    if (message.sessionId && !findSession(message.sessionId)) returnToComposer([message]);
    else deliver(block);
  });
}

/** In the first moments neither the chat of a message nor the key of its model may be there. */
async function studioIsReady(): Promise<void> {
  if (chatStore.getState().isLoading) await Promise.all([chatsAreThere(), secretsAreFetched()]);
}
