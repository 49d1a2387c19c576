import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { messageTextWithAttachments } from "./attachment-text.ts";

export interface RequestImage {
  mediaType: string;
  /** In base64. */
  data: string;
}

export interface RequestMessage {
  role: "user" | "assistant";
  text: string;
  images: RequestImage[];
}

/**
 * The conversation as every provider takes it: the owner speaks first, roles take turns, and no text is
 * empty. A shortened history keeps none of these by itself.
 */
export function toRequestMessages(messages: readonly ChatMessage[]): RequestMessage[] {
  const turns: RequestMessage[] = [];
  for (const message of messages) {
    const { role } = message;
    const text = messageTextWithAttachments(message);
    if (role === "system" || !text.trim()) continue;
    // Pictures are taken from the owner's side only.
    const images = role === "user" ? (message.attachments ?? []).flatMap(imagesOf) : [];
    const last = turns.at(-1);
    if (last?.role === role) {
      last.text += `\n\n${text}`;
      last.images.push(...images);
    } else if (last || role === "user") {
      turns.push({ role, text, images });
    }
  }
  return turns;
}

export function imagesOf({ kind, dataUrl = "", keyframes = [] }: ChatAttachment): RequestImage[] {
  const addresses = kind === "image" ? [dataUrl] : kind === "video" ? keyframes : [];
  return addresses.flatMap((address) => readDataUrl(address) ?? []);
}

export function readDataUrl(address: string): RequestImage | null {
  const comma = address.indexOf(",");
  const [, mediaType] = /^data:([^;]+);(?:.*;)?base64$/i.exec(address.slice(0, Math.max(0, comma))) ?? [];
  const data = address.slice(comma + 1);
  return mediaType && data ? { mediaType, data } : null;
}
