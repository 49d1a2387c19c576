import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";

/** Where a sent file can still be read; null when nothing of it was kept. */
export function attachmentSource({ kind, dataUrl, mediaUrl, extractedText }: ChatAttachment): string | null {
  // An object address dies with the page that made it, and nothing tells whether this is that page.
  const stored = dataUrl?.startsWith("blob:") ? (mediaUrl ?? dataUrl) : (dataUrl ?? mediaUrl);
  if (stored) return stored;
  return kind === "text" && extractedText ? `data:text/plain;charset=utf-8,${encodeURIComponent(extractedText)}` : null;
}
