import type { ChatMessage } from "./chat-types.ts";

export type SaidMessage = Pick<ChatMessage, "role" | "content" | "ownersWords" | "attachments">;

/** What the owner himself has typed or said in a message. "" for one that somebody else has written. */
export function ownersWordsOf({ role, content, ownersWords, attachments = [] }: SaidMessage): string {
  if (role !== "user") return "";
  // Older messages only have their whole text, and may name their files in it.
  return ownersWords ?? attachments.reduce((text, { name }) => text.replace(` (${name})`, ""), promptUserText(content));
}

/** What a message says by itself, whoever has written it, without what was attached to it. */
export function saidIn(message: SaidMessage): string {
  return ownersWordsOf(message) || message.content;
}

const resumedPrompt = /^\[CRASH RECOVERY [^]*?\n- Original Task: "([^]*)"\n- Last Completed Step/;
const othersPrompt = /^\[(?:Delegated Browser Task|Follow-up direction) from |^\[ZERUDORAVOZ (?:BRIDGE SIGNAL|PROJECT & PLAN HANDSHAKE)/m;
const cardBlock = /^\[ACTIVE VISUAL IDE CARD CONTEXT\][^]*?(?:^User Request: |$(?![^]))/m;
const routePrefix = /^\[(?:ROUTE TO|TARGET:) [^\]\n]*\]\s*/;
const attachedContext = /<attached_context_pills>[^]*/i;

/** The owner's own text of a prompt that has come as one text: in a message of an older studio, or from another of his devices. */
export function promptUserText(prompt: string): string {
  const text = prompt.trim();
  const [, cutOff] = resumedPrompt.exec(text) ?? [];
  if (cutOff !== undefined) return promptUserText(cutOff);
  if (othersPrompt.test(text)) return "";
  return text.replace(cardBlock, "").replace(routePrefix, "").replace(attachedContext, "").trim();
}
