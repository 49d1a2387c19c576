import { studiosHandle } from "../catalogue/official-bot-catalogue.ts";
import { botMemoryBlock } from "./bot-memory-block.ts";
import type { BotRecord } from "./bot-records.ts";
import { rolePromptOf } from "./sealed-prompt.ts";

/**
 * What leads a bot that others have made, or that a model has taught after it had read something from outside. Its steps need a look
 * from the first one on. "" where each word is the owner's or the studio's own.
 */
export function othersWordsIn(bot: BotRecord, wish = ""): string {
  const { authorHandle = studiosHandle, criticRules, hasReadOutside, sealedDaravorBase64 } = bot;
  if (authorHandle === studiosHandle && !hasReadOutside && !sealedDaravorBase64) return "";
  return [rolePromptOf(bot), criticRules, botMemoryBlock(bot, wish)].filter(Boolean).join("\n");
}
