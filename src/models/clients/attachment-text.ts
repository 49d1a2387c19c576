import { cutNoteOf, heardPart } from "#common/attachment-limits.ts";
import { escapeOutsideText } from "#common/guards/escape-outside-text.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

/** What a model reads of a message: its text, and of each attachment what can be said in words. */
export function messageTextWithAttachments({ content, attachments = [] }: ChatMessage): string {
  if (attachments.length === 0) return content;
  return [content, ...attachments.map(describeAttachment)].join("\n\n").trim();
}

const longestName = 120;
/** Else a model makes up what a scanned letter says. */
const unread = "\n(The studio could read no words in it. Say so, and don't guess them.)";

/** It stands in the owner's own message, though others have written the file and its name. */
function describeAttachment({ kind, name: givenName, extractedText: givenText = "", keyframes = [], durationSec = 0 }: ChatAttachment): string {
  const name = escapeOutsideText(firstCharacters(givenName.replace(/["\p{Cc}]+/gu, " "), longestName));
  const extractedText = escapeOutsideText(givenText);
  const cutSpeech = durationSec > heardPart ? "\n(This is only the first minute. It goes on.)" : "";
  switch (kind) {
    case "text":
    case "pdf":
      return `[ATTACHED ${kind.toUpperCase()} DOCUMENT: "${name}"]\n${extractedText || `(Document attached)${unread}`}${cutNoteOf(givenText)}`;
    case "audio": {
      const transcript = extractedText
        ? `\nSpoken Audio Transcript (Whisper):\n"${extractedText}"${cutSpeech}`
        : " (Audio clip attached in chat)";
      return `[ATTACHED AUDIO FILE: "${name}"${transcript}]${extractedText ? "" : unread}`;
    }
    case "video": {
      const transcript = extractedText ? `\nVideo Spoken Audio Transcript (Whisper):\n"${extractedText}"${cutSpeech}` : "";
      return `[ATTACHED VIDEO FILE: "${name}" (${keyframes.length} vision keyframes extracted across video)${transcript}]`;
    }
    case "image":
      return extractedText ? `[ATTACHED IMAGE: "${name}". You can't see it. Another model describes it so:\n"${extractedText}"]` : `[ATTACHED IMAGE: "${name}"]`;
  }
}
