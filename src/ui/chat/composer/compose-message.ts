import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";

/** The text to send; "" when there is nothing to send. */
export function composeMessage(typed: string, attachments: readonly ChatAttachment[]): string {
  const text = typed.trim();
  if (text || attachments.length === 0) return text;
  return `Please analyze the attached ${attachments.map(({ kind, name }) => `${kind} (${name})`).join(", ")}.`;
}
