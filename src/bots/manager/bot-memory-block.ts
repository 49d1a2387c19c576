import { middleCut } from "#common/text/middle-cut.ts";
import { learnedBy, ownFeatures } from "./bot-program.ts";
import type { BotRecord } from "./bot-records.ts";

/** What a bot has learned, for the model. Its role is told apart from this, since it hardly ever changes. */
export function botMemoryBlock(bot: BotRecord): string {
  const { name, trustedUrls, sealedDaravorBase64 } = bot;
  const features = ownFeatures(bot);
  const learned = learnedBy(bot);
  const memory = [
    features.length > 0 && `What ${name} does:\n${features.map((feature) => `- ${feature}`).join("\n")}`,
    // Of a sealed bot the model learns no more than its maker shows.
    !sealedDaravorBase64 && trustedUrls.length > 0 && `Trusted addresses: ${trustedUrls.join(", ")}`,
    !sealedDaravorBase64 && learned && `STATE.md:\n${middleCut(learned, { head: 1000, tail: 5000 })}`,
  ].filter(Boolean);
  return memory.length > 0 ? `[🧠 BOT MEMORY: ${name}]\n${memory.join("\n")}` : "";
}
