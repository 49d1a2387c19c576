import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

/** What a model reads of a message: its text, and of each attachment what can be said in words. */
export function messageTextWithAttachments({ content, attachments = [] }: ChatMessage): string {
  if (attachments.length === 0) return content;
  return [content, ...attachments.map(describeAttachment)].join("\n\n").trim();
}

function describeAttachment({ kind, name, extractedText, keyframes = [] }: ChatAttachment): string {
  switch (kind) {
    case "text":
    case "pdf":
      return `[ATTACHED ${kind.toUpperCase()} DOCUMENT: "${name}"]\n${extractedText || "(Document attached)"}`;
    case "audio": {
      const transcript = extractedText
        ? `\nSpoken Audio Transcript (Whisper):\n"${extractedText}"`
        : " (Audio clip attached in chat)";
      return `[ATTACHED AUDIO FILE: "${name}"${transcript}]`;
    }
    case "video": {
      const transcript = extractedText ? `\nVideo Spoken Audio Transcript (Whisper):\n"${extractedText}"` : "";
      return `[ATTACHED VIDEO FILE: "${name}" (${keyframes.length} vision keyframes extracted across video)${transcript}]`;
    }
    case "image":
      return `[ATTACHED IMAGE: "${name}"]`;
  }
}
