import { middleCut } from "#common/text/middle-cut.ts";
import { saysWord } from "#common/text/word-forms.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { learnedBy, ownFeatures } from "./bot-program.ts";
import type { BotRecord } from "./bot-records.ts";

/** In characters. */
const shown = { head: 1000, tail: 5000 };
const mostRecalled = 2000;
/** Notes that share a word which most of them have say nothing of the task. */
const mostOfAWord = 8;

/** What a bot has learned, for the model. Its role is told apart from this, since it hardly ever changes. */
export function botMemoryBlock(bot: BotRecord, wish = ""): string {
  const { name, trustedUrls, sealedDaravorBase64 } = bot;
  const features = ownFeatures(bot);
  const learned = learnedBy(bot);
  const memory = [
    features.length > 0 && `What ${name} does:\n${features.map((feature) => `- ${feature}`).join("\n")}`,
    // Of a sealed bot the model learns no more than its maker shows.
    !sealedDaravorBase64 && trustedUrls.length > 0 && `Trusted addresses: ${trustedUrls.join(", ")}`,
    !sealedDaravorBase64 && learned && `STATE.md:\n${notesFor(wish, learned)}`,
  ].filter(Boolean);
  return memory.length > 0 ? `[🧠 BOT MEMORY: ${name}]\n${memory.join("\n")}` : "";
}

/** The first notes and the newest, and of those between them what has to do with the wish: after some weeks not all of them fit. */
function notesFor(wish: string, notes: string): string {
  const recalled = notes.length > shown.head + shown.tail ? recall(wish, notes.slice(shown.head, -shown.tail).split("\n").slice(1, -1)) : "";
  const exceptions = recalled && `, but for these:]\n${recalled}\n`;
  return middleCut(notes, { ...shown, note: (omitted) => `\n\n... [${omitted} characters of older notes left out${exceptions || "] "}...\n\n` });
}

function recall(wish: string, lines: readonly string[]): string {
  const notes = lines.filter((line) => !line.startsWith("#"));
  const words = [...new Set(wordsIn(wish))].filter((word) => word.length > 2);
  const finds = words.map((word) => notes.filter((note) => saysWord(note, word))).filter(({ length }) => length <= mostOfAWord);
  const timesFound = (note: string) => finds.filter((found) => found.includes(note)).length;
  let left = mostRecalled;
  const best = notes.filter(timesFound).sort((one, other) => timesFound(other) - timesFound(one)).filter((note) => (left -= note.length) >= 0);
  return notes.filter((note) => best.includes(note)).join("\n");
}
