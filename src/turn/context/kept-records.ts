/*
 * Gathers a short account of what a bot has stored (record collections, localStorage names and
 * pages) and holds it per chat as text for the prompt. The asynchronous look into the database
 * happens in noteKeptRecords, while keptRecordsBlock only hands out what was noted last, so the
 * first has to be awaited before the prompt is built. Collection, field and localStorage names
 * have to pass isPlainName, and the finished sentences are escaped as outside text.
 */
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { botOfChat } from "#bots/manager/bot-of-chat.ts";
import type { BotDbRecordEntry } from "#common/bots/bot-database.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";

const mostCollections = 12;
const mostFields = 8;
const keptRecords = chatFact("");

/** Looks up what the chat's bot keeps for its owner, for the request that follows: nothing else says that there is a price list. */
export async function noteKeptRecords(sessionId: string, projectId?: string): Promise<void> {
  const bot = botOfChat(sessionId);
  // Without a bot, or when the look fails, an empty text replaces the earlier one, so the chat
  // doesn't go on telling of records from a former look.
  keptRecords.set(sessionId, bot ? await describeKept(bot.id, projectId).catch(() => "") : "");
}

export function keptRecordsBlock(sessionId: string): string {
  return keptRecords.get(sessionId);
}

async function describeKept(botId: string, projectId?: string): Promise<string> {
  const [database, { collectionsIn, placesOfBot, rememberedState }, { tellPages }] = await Promise.all([
    openBotDatabase(), import("#bots/database/keeping-places.ts"), import("#bots/apps/own-page.ts"),
  ]);
  const places = placesOfBot(database, botId, projectId);
  const [{ workspaceId }] = places;
  // Three records, the latest with the fields name and price, are told as "prices" (3: name,
  // price), with the place's note before the bracket.
  const collections = places.flatMap((place) => collectionsIn(database, place).filter(isPlainName).map((name) => {
    const entries = database.findEntries(place.workspaceId, place.botId, name);
    return `"${name}"${place.note} (${[entries.length, fieldsOf(entries)].filter(Boolean).join(": ")})`;
  }));
  const { localStorage = {} } = rememberedState(database.getState(workspaceId, botId));
  // Collections stand first, so the limit drops localStorage names before them.
  const lists = [...collections, ...Object.keys(localStorage as object).filter(isPlainName).map((name) => `"${name}" in the app's localStorage`)].slice(0, mostCollections);
  const pagesIn = (place: string) => tellPages(database, place, botId).map((title) => `"${title}"`).join(", ");
  const pages = pagesIn(workspaceId);
  // In the default workspace this would repeat the list above.
  const outside = workspaceId === "default" ? "" : pagesIn("default");
  const lines = [
    lists.length > 0 && `Records: ${lists.join(", ")}. The owner changes them too, so look them up, also what this chat has said of them.`,
    pages && `Your apps: ${pages}.`,
    outside && `Your apps from outside of this project, which you can show too: ${outside}.`,
  ].filter(Boolean);
  return lines.length > 0 ? `[🗃️ YOU KEEP] ${escapeOutsideText(lines.join(" "))}` : "";
}

/** Somebody else may have chosen it, and a longer one could be an order. */
function isPlainName(name: string): boolean {
  // Up to 25 ASCII word characters or hyphens, or up to 12 letters of any script:
  // "price_list_2025" passes, "Preisübersicht" fails with its 14 letters and an ü, and a space
  // fails in both forms.
  return /^(?:[\w-]{1,25}|[\p{L}\p{M}\p{N}_-]{1,12})$/u.test(name);
}

/** Those of the latest record. */
function fieldsOf([latest]: readonly BotDbRecordEntry[]): string {
  // The limit counts after the filter, so id and updatedAt take no field's place. No record gives
  // an empty string.
  return Object.keys(latest?.record ?? {}).filter((name) => !/^(?:id|updatedAt)$/.test(name) && isPlainName(name)).slice(0, mostFields).join(", ");
}
