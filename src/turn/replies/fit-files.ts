import { findPlace } from "#common/search/find-place.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { excerpt } from "#common/text/shorten.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

const leftOut = "\n(Parts of this file are left out here, for it is longer than you can read at once. Say so where it matters.)\n";

/**
 * Of long files how each begins, and where it speaks of what the owner asks: a local server leaves out the beginning of what is too
 * long for its model, and with that the question. `room`: in characters, for all of them.
 */
export function fitFiles(messages: readonly ChatMessage[], room: number, question: string): ChatMessage[] {
  const lengths = messages.flatMap(({ attachments = [] }) => attachments.map(({ extractedText = "" }) => extractedText.length)).filter(Boolean);
  if (lengths.reduce((sum, length) => sum + length, 0) <= room) return [...messages];
  const longest = Math.floor(room / lengths.length);
  return messages.map((message) => (message.attachments ? {
    ...message,
    attachments: message.attachments.map((file) => (file.extractedText ? { ...file, extractedText: partsOf(file.extractedText, longest, question) } : file)),
  } : message));
}

function partsOf(text: string, longest: number, question: string): string {
  if (text.length <= longest) return text;
  const beginning = firstCharacters(text, Math.floor(longest / 2));
  const place = findPlace(text.slice(beginning.length), question)?.from ?? 0;
  // What leads up to it belongs to it.
  const start = beginning.length + Math.max(0, place - Math.floor(longest / 8));
  return beginning + leftOut + excerpt(text, start, start + Math.floor(longest / 2));
}
