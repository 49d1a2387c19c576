/*
 * Finds the messages of a chat that come before the first one in the request and quotes the
 * owner's words from them in a single line, or answers an empty string when none are left.
 */
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { filterInContextMessages } from "#conversation/memory/context-filter.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { ownersWordsOf } from "#conversation/session/owners-words.ts";

const [mostPrompts, longestPrompt] = [8, 90];

/** What the owner wrote before the part of the chat that the request holds: nobody looks up what he doesn't know of. */
export function earlierPromptsBlock(sessionId: string, sent: readonly ChatMessage[], cancelledDomains: readonly string[]): string {
  const ids = new Set(sent.map(({ id }) => id));
  const messages = messagesIn(sessionId);
  // If no sent message is in the stored chat, findIndex gives -1, and a bare slice(0, -1) would
  // take nearly the whole chat for earlier; the floor of 0 takes nothing.
  const earlier = messages.slice(0, Math.max(0, messages.findIndex(({ id }) => ids.has(id))));
  const prompts = filterInContextMessages({ messages: earlier, cancelledDomains }).map((message) => oneLine(ownersWordsOf(message))).filter(Boolean);
  if (prompts.length === 0) return "";
  // Cut from the end: of 20 prompts the last eight are quoted, in the order they were written.
  const shown = prompts.slice(-mostPrompts).map((prompt) => `"${shorten(prompt, longestPrompt)}"`).join(" | ");
  return escapeOutsideText(`[💬 THE OWNER WROTE EARLIER IN THIS CHAT; search_cold_history finds the whole, with your answers: ${shown}]`);
}
