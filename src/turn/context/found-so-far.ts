import { wordsIn } from "#common/text/words-in.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

/** The system prompt asks for such notes; they may go on over several lines. */
const note = /found so far\W*:\W*([\s\S]+?)(?=<vyra_|\n\s*\n|$)/gi;
const longestTold = 3000;

/**
 * What the model has noted in steps that it no longer sees: the last note, and earlier ones that no later one carries on. What a
 * step in view holds isn't told again.
 */
export function foundIn(folded: readonly ChatMessage[], inView: readonly ChatMessage[]): string {
  const later = notesIn(inView).map(plain);
  const found: string[] = [];
  for (const text of notesIn(folded).toReversed()) {
    if (later.some((words) => words.includes(plain(text)))) continue;
    if (found.length > 0 && [text, ...found].join("\n").length > longestTold) break;
    found.unshift(text);
    later.push(plain(text));
  }
  return found.join("\n");
}

function notesIn(steps: readonly ChatMessage[]): string[] {
  return steps.flatMap(({ role, content }) => (role === "assistant" ? [...content.matchAll(note)].map(([, text = ""]) => text.trim()) : []));
}

function plain(text: string): string {
  return ` ${wordsIn(text).join(" ")} `;
}
