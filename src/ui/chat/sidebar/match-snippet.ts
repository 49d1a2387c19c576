import type { ChatSession } from "#conversation/session/chat-types.ts";

const charactersBefore = 24;
const charactersAfter = 48;

/** The words around what was searched for, from the newest message that has it. */
export function buildConversationMatchSnippet({ messages }: Pick<ChatSession, "messages">, query: string): string | null {
  const wanted = query.trim().toLowerCase();
  const [firstWord] = wanted.split(/\s/);
  if (!firstWord) return null;
  for (const { content } of messages.toReversed()) {
    // Spares most messages the costly part.
    if (!content.toLowerCase().includes(firstWord)) continue;
    const text = content.replace(/\s+/g, " ").trim();
    const hit = text.toLowerCase().indexOf(wanted);
    if (hit < 0) continue;
    const start = Math.max(0, hit - charactersBefore);
    const end = Math.min(text.length, hit + wanted.length + charactersAfter);
    return `${start > 0 ? "…" : ""}${text.slice(start, end)}${end < text.length ? "…" : ""}`;
  }
  return null;
}
