import type { ChatMessage } from "../session/chat-types.ts";

/** Puts a file's stored address in place of its long data, and drops long data that is stored nowhere else. */
export function shrinkAttachments(message: ChatMessage, longest: { stored: number; unstored: number }): ChatMessage {
  if (!message.attachments?.length) return message;
  const attachments = message.attachments.map((attachment) => {
    const { dataUrl = "", mediaUrl, ...rest } = attachment;
    if (mediaUrl) return dataUrl.length > longest.stored ? { ...attachment, dataUrl: mediaUrl } : attachment;
    return dataUrl.length > longest.unstored ? rest : attachment;
  });
  return { ...message, attachments };
}
