import { recallNotes } from "#common/search/recall-notes.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { ownFeatures } from "./bot-features.ts";
import { learnedBy } from "./bot-program.ts";
import type { BotRecord } from "./bot-records.ts";

/** In characters. */
const shown = { head: 1000, tail: 5000 };
const mostRecalled = 2000;

/** What a bot has learned, for the model. Its role is told apart from this, since it hardly ever changes. */
export function botMemoryBlock(bot: BotRecord, wish = ""): string {
  const { name, routine = [], trustedUrls, sealedDaravorBase64 } = bot;
  const features = ownFeatures(bot);
  const learned = learnedBy(bot);
  const memory = [
    features.length > 0 && `What ${name} does:\n${features.map((feature) => `- ${feature}`).join("\n")}`,
    routine.length > 0 && `Its checklist, for each time that the owner wants its usual work:\n${routine.map((step, index) => `${index + 1}. ${step}`).join("\n")}`,
    // Of a sealed bot the model learns no more than its maker shows.
    !sealedDaravorBase64 && trustedUrls.length > 0 && `Trusted addresses: ${trustedUrls.join(", ")}`,
    !sealedDaravorBase64 && learned && `STATE.md:\n${notesFor(wish, learned)}`,
  ].filter(Boolean);
  return memory.length > 0 ? `[🧠 BOT MEMORY: ${name}]\n${memory.join("\n")}` : "";
}

/** The first notes and the newest, and of those between them what has to do with the wish: after some weeks not all of them fit. */
function notesFor(wish: string, notes: string): string {
  const between = notes.length > shown.head + shown.tail ? notes.slice(shown.head, -shown.tail).split("\n").slice(1, -1) : [];
  const recalled = recallNotes(wish, between.filter((line) => !line.startsWith("#")), mostRecalled).join("\n");
  const exceptions = recalled && `, but for these:]\n${recalled}\n`;
  return middleCut(notes, { ...shown, note: (omitted) => `\n\n... [${omitted} characters of older notes left out${exceptions || "] "}...\n\n` });
}
