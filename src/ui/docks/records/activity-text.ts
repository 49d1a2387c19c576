import type { ActivityLogEntry } from "#agent/browser/core/contract.ts";
import { botIdInAddress } from "#bots/apps/app-address.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { plainLine } from "#common/text/plain-line.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { BrandConfig } from "#settings/brand-config.ts";

/** An entry as the owner reads it: without Markdown, and with the names that he knows the assistant and his coding program by. */
export function activityText(text: string, programName = "the coding program"): string {
  return plainLine(text)
    // The company's name is in the vault as it stands.
    .replace(/Vyra Bot(?! Studio)/g, BrandConfig.assistantName)
    .replaceAll("Zerudoravoz", programName)
    .replace(/^./u, (letter) => letter.toUpperCase());
}

/** Where it was done; "" for what has nothing to do with the page that was in front. */
export function activityPlace({ actionType, url }: Pick<ActivityLogEntry, "actionType" | "url">, bots: readonly Pick<BotRecord, "id" | "name">[]): string {
  const facts = factsOfTool(actionType);
  if (facts && !facts.opens && !(actionType in browserToolFacts)) return "";
  const botId = botIdInAddress(url);
  return botId ? (bots.find(({ id }) => id === botId)?.name ?? "") : url.replace(/^https?:\/\/|[?#].*$/g, "");
}
