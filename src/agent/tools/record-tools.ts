/*
 * Serves the agent's queries, saves and deletions of the records that a bot keeps, and tells which
 * records a step would touch. Queries and changes first work out the places open to the task, and
 * a list that is there under a similar name is used instead of a new one. Written records take the
 * same path for the namesake check, the save and the preview, so all three judge the same fields.
 * A save stores whether its chat had read from outside, and a later query marks the text by that.
 * Saves and deletions wait for the disk before they report.
 */
import { z } from "zod";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { collectionNameOf } from "#bots/database/bot-records-store.ts";
import type { BotWorkspaceDatabase } from "#bots/database/bot-workspace-database.ts";
import { collectionsIn, placesOfBot, rememberedState, type KeepingPlace } from "#bots/database/keeping-places.ts";
import { jsonHolds } from "#bots/database/query-records.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { findBuyOrder } from "#bots/vertical/trade-in-orders.ts";
import { botKey, recordKey, sharedBotId, type BotDbRecordEntry } from "#common/bots/bot-database.ts";
import { isRecord } from "#common/is-record.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { nameToken } from "#common/text/name-token.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { plainly } from "#common/text/plainly.ts";
import { typedPrice } from "#common/text/typed-number.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { asKept } from "./as-kept.ts";
import type { ExtendedTool } from "./extended-tools.ts";
import { isKnownLine, noteKnownLines } from "./known-lines.ts";
import { findTouchedStacks } from "./live-sale-tools.ts";
import { asOutsideOutput } from "./outside-output.ts";

const mostShown = 2_000;

type Fields = Readonly<Record<string, unknown>>;
/** Models also write such a part as a text of its own. */
const fieldsSchema = z.preprocess((given) => (typeof given === "string" ? parseJson(given) : given), z.record(z.string(), z.unknown()));
/**
 * What can't be read as a list of records becomes an empty list instead of an error, so a save can
 * answer with an example of what it needs.
 */
const recordsSchema = z.preprocess(entriesIn, z.array(fieldsSchema)).catch([]);
/**
 * Each part falls back by itself, so one bad part doesn't spoil the rest. The limit "1" becomes 1,
 * while 0 and 5,000 both become 50, not the nearest bound.
 */
const querySchema = z.object({
  search: z.string().catch(""),
  filter: fieldsSchema.optional().catch(undefined),
  sortBy: z.string().optional().catch(undefined),
  limit: z.coerce.number().int().min(1).max(mostShown).catch(50),
});

export const queryRecords: ExtendedTool = async (action, { logActivity, task }) => {
  const database = await openBotDatabase();
  const { limit, search, filter, sortBy } = querySchema.parse(action);
  const wanted = actionText(action, "collection").trim();
  const places = placesOf(database, task);
  const kept = places.flatMap((place) => collectionsIn(database, place).map((name) => ({ ...place, name })));
  const isWanted = ({ name }: { name: string }) => !wanted || isSameCollection(name, wanted);
  // Stays false when no collection was named, so that such a query also looks at what the app
  // remembers.
  const isKept = wanted !== "" && kept.some(isWanted);
  // "*" means all.
  const words = plainly(search).split(/\s+/).filter((word) => /[\p{L}\p{N}]/u.test(word));
  // Text and words are made plain in the same way, and all words must occur. Without words
  // everything fits.
  const holdsAll = (json: string) => {
    const text = plainly(json);
    return words.every((word) => jsonHolds(text, word));
  };
  const found = kept.filter(isWanted).flatMap((place) => {
    const all = database.findEntries(place.workspaceId, place.botId, place.name, { sortBy });
    // Filter and search see the whole list. The limit is applied later, so the headings can tell
    // how many there are in all.
    const entries = all.filter(({ searchText, record }) => hasValues(record, filter) && holdsAll(searchText));
    return entries.length > 0 ? [{ ...place, entries }] : [];
  });
  logActivity(action.tool, `Found ${found.reduce((sum, { entries }) => sum + entries.length, 0)} record(s)`);

  const texts = found.map(({ name, note, entries }) => {
    const shown = entries.slice(0, limit);
    // Only entries that are shown count: a marked one beyond the limit doesn't mark the text.
    const hasReadOutside = shown.some((entry) => entry.hasReadOutside);
    return `=== ${name}${note}: ${shown.length} of ${entries.length} ===\n${asOutsideOutput(shown.map(lineOf).join("\n"), `${name}.json`, task, hasReadOutside)}`;
  });
  // An app may keep its list there instead.
  const [{ workspaceId, botId }] = places;
  const remembered = rememberedState(database.getState(workspaceId, botId));
  // Skipped when the named list exists as records, unless the app's storage has an entry of
  // exactly that name.
  if (!isKept || Object.hasOwn(remembered["localStorage"] ?? {}, wanted)) {
    const state = JSON.stringify(remembered);
    if (state !== "{}" && holdsAll(state)) {
      const { hasReadOutside } = database.store.uiStates[botKey(workspaceId, botId)] ?? {};
      texts.push(`=== What the app remembers, and only its page can change ===\n${asOutsideOutput(state, "app.json", task, hasReadOutside)}`);
    }
  }
  return tellLeftOut(action, filter) + (texts.join("\n\n") || nothingFits(kept.map(({ name }) => name), listsElsewhere(database, places)));
};

/** "price < 10" and {"price": {"$lt": 10}} ask for more than a filter can do: nobody may take what was found for an answer to that. */
function tellLeftOut({ filter: given }: AgentAction, filter: Fields = {}): string {
  // Text that can't be parsed is named as a whole, as the schema has dropped it and every entry
  // passes. Of an object, only the fields that hold objects are named, and the others still
  // filter.
  const unclear = typeof given === "string" && given.trim() && !parseJson(given) ? [given] : Object.keys(filter).filter((field) => isRecord(filter[field]));
  return unclear.length > 0 ? `⚠️ "filter" only takes fields with the very values that they have, so this was left out of it: ${unclear.join(", ")}\n` : "";
}

export const upsertRecord: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const database = await openBotDatabase();
  // An abort while the database was opening must not lead to a write.
  signal.throwIfAborted();
  const { workspaceId, botId, name: collection, note } = placeFor(database, action, task);
  const records = recordsIn(action, database.findEntries(workspaceId, botId, collection));
  if (records.length === 0) return '⚠️ db_upsert_record needs a "record" with its fields, such as {"name": "Oolong", "price": 9}.';
  // This comes before the first write, so one namesake holds back the whole batch and nothing is
  // half saved.
  const known = await describeNamesakes(action, task);
  if (known) return known;
  // The mark goes with the entry, because the chat that reads it later may have seen nothing from
  // outside.
  const origin = { hasReadOutside: getUntrustedInputTaint(task.sessionId).hasReadOutside };
  const entries = records.map((record) => database.upsertRecord(workspaceId, botId, collection, record, origin));
  // The model wrote these lines itself, so they count as read when it later gives an id of its own
  // to something of the same name.
  for (const entry of entries) noteKnownLines(task, lineOf(entry));
  const [{ collectionName = "", id = "" } = {}] = entries;
  const place = `in "${collectionName}"`;
  const what = `${entries.length === 1 ? `"${id}"` : `${entries.length} records`} ${place}`;
  logActivity(action.tool, `Saved ${entries.length === 1 ? "an entry" : `${entries.length} entries`} ${place}`);
  // A list from before there were projects may be another company's.
  return `✅ Saved ${what}${note}.${await troubleOfSaving()}`;
};

export const deleteRecord: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const database = await openBotDatabase();
  signal.throwIfAborted();
  const { workspaceId, botId, name } = placeFor(database, action, task);
  const what = `"${actionText(action, "recordId")}" in "${name}"`;
  // The list was found by a loose match, but the id goes to the database as written.
  if (!database.deleteRecord(workspaceId, botId, name, actionText(action, "recordId"))) {
    return `⚠️ There is no record ${what}. db_query_records tells which there are.`;
  }
  logActivity(action.tool, `Deleted ${what}`);
  return `✅ Deleted ${what}.${await troubleOfSaving()}`;
};

/** Models also write the id beside the record, as for one that they delete. */
function recordsIn(action: AgentAction, known: readonly BotDbRecordEntry[]): Record<string, unknown>[] {
  // Empty objects are dropped first, so "records" with nothing in it leaves the word to "record".
  const written = [action.records, action.record].map((given) => recordsSchema.parse(given).filter((record) => Object.keys(record).length > 0));
  // The records already in the list serve as the pattern for names and kinds of fields.
  const records = asKept(written.find(({ length }) => length > 0) ?? [], known.map(({ record }) => record));
  const id = actionText(action, "recordId", "id");
  // An id beside the record goes in only where there is one record, since several would all get
  // the same. {price: 13} with "mug" becomes {id: "mug", price: 13}; an id within the record wins.
  return id && records.length === 1 ? records.map((record) => ({ id, ...record })) : records;
}

/** Where a task finds what its bot keeps. */
function placesOf(database: BotWorkspaceDatabase, task: TaskFacts): ReturnType<typeof placesOfBot> {
  // A task without a bot falls back to the active one.
  return placesOfBot(database, botManager.resolveTargetBot(task.botId || "active").id, task.project?.id);
}

/** Where the collection is already, under the name that it has there, or else the bot's own place. */
function placeFor(database: BotWorkspaceDatabase, action: AgentAction, task: TaskFacts): KeepingPlace & { name: string } {
  const wanted = actionText(action, "collection").trim();
  const places = placesOf(database, task);
  const [own] = places;
  // Without the flag only the bot's own places are looked through, so a shared list of the same
  // name isn't changed by accident.
  const botId = actionFlag(action, "shared") ? sharedBotId : own.botId;
  const kept = places.filter((place) => place.botId === botId).flatMap((place) => collectionsIn(database, place).map((name) => ({ ...place, name })));
  // The exact name goes first, since two lists may differ only in spelling. A new list is made in
  // the first place, even if the bot has lists of other names elsewhere.
  return kept.find(({ name }) => name === collectionNameOf(wanted)) ?? kept.find(({ name }) => isSameCollection(name, wanted)) ?? { ...own, botId, name: collectionNameOf(wanted) };
}

/** "Price-List" is "price_list", or the app would go on showing the other one. */
function isSameCollection(name: string, wanted: string): boolean {
  // Both sides are reduced to a token, so "Te-as" finds "teas".
  return nameToken(name) === nameToken(collectionNameOf(wanted));
}

/**
 * A model that changes a price often leaves out the id, or makes one up, and the list would have the tea twice. Once it has read what is
 * there, an id of its own is meant so. "" where nothing is called alike.
 */
export async function describeNamesakes(action: AgentAction, task: TaskFacts): Promise<string> {
  const database = await openBotDatabase();
  const { workspaceId, botId, name: collection } = placeFor(database, action, task);
  const all = database.findEntries(workspaceId, botId, collection);
  const records = recordsIn(action, all);
  // A record whose id is in here is a plain change and lands in neither of the two sets below.
  const ids = new Set(all.map(({ id }) => id));
  const nameOf = ({ name, title }: Readonly<Record<string, unknown>>) => plainly(String(name ?? title ?? "").trim());
  // A record without a name goes by its id: {id: "sencha", price: 10} counts as "sencha" and meets
  // the entry called Sencha.
  const namesOf = (some: typeof records) => new Set(some.map((record) => nameOf(record) || plainly(String(record["id"] ?? ""))).filter(Boolean));
  const unnamed = namesOf(records.filter(({ id }) => !id));
  const made = namesOf(records.filter(({ id }) => id && !ids.has(String(id))));
  const nameOfEntry = ({ id, record }: BotDbRecordEntry) => nameOf(record) || plainly(id);
  // Whether a name is the only one takes another pass over the list, so it is a function that runs
  // just for names that match a made-up id.
  const namesakes = all.filter((entry) => {
    const name = nameOfEntry(entry);
    // Of a diary, many entries are called alike.
    const isOnlyOne = () => all.every((other) => other === entry || nameOfEntry(other) !== name);
    // Without an id a namesake holds the save back even if it was read, as nothing says which
    // entry is meant. With a made-up id it does so only while a single entry has the name and its
    // present line isn't known to the task.
    return unnamed.has(name) || (made.has(name) && isOnlyOne() && !isKnownLine(task, lineOf(entry)));
  });
  if (namesakes.length === 0) return "";
  // The refusal shows the entries themselves, so the model gets the ids and may then repeat its
  // own id on purpose.
  const known = asOutsideOutput(namesakes.map(lineOf).join("\n"), `${collection}.json`, task, namesakes.some(({ hasReadOutside }) => hasReadOutside));
  return `⚠️ Nothing was saved, as these are there already. Give their "id" to change them; another of the same name needs an "id" of its own.\n${known}`;
}

/** Models write a number as text, and a name in small letters. */
function hasValues(record: Fields, filter: Fields = {}): boolean {
  const written = (value: unknown) => plainly(String(value ?? ""));
  // The field's exact name is preferred, and only where that gives nothing does "Price" also find
  // "price".
  const valueOf = (field: string) => record[field] ?? Object.entries(record).find(([name]) => name.toLowerCase() === field.toLowerCase())?.[1];
  const isMet = (field: string, value: unknown) => {
    const [wanted, kept] = [written(value), written(valueOf(field))];
    // An empty wish is met by any value. Comparing as prices as well lets 12 meet "12.00".
    return wanted === "" || kept === wanted || typedPrice(kept) === typedPrice(wanted);
  };
  // An object as value counts as met, because the query reports it as left out. In a list one
  // match is enough, and an empty list fits no record.
  return Object.entries(filter).every(([field, value]) => isRecord(value) || [value].flat().some((one) => isMet(field, one)));
}

/** Whose parcel it is, and what he was promised for it. */
function findOrderMeant(action: AgentAction): string[] | null {
  const order = findBuyOrder(actionText(action, "orderId", "barcode"));
  // Null tells the caller that the order isn't known, unlike an empty list, which says that
  // nothing is touched.
  if (!order) return null;
  const { orderId, sellerName, status, items, verifiedCashTotalUsd } = order;
  return [`${orderId} of ${sellerName}, ${status}, for $${verifiedCashTotalUsd.toFixed(2)}: ${items.map(({ quantity, cardName, verifiedCondition }) => `${quantity} × ${cardName} (${verifiedCondition})`).join(", ")}`];
}

/** What the records hold that a step would change or delete, so that somebody can judge it: ids say nothing. Null where nobody knows. */
export async function findTouchedRecords(action: AgentAction, task: TaskFacts): Promise<string[] | null> {
  // Each order is a new one.
  if (action.tool === "create_tcg_tradein_order") return [];
  if (action.tool === "update_buyer_stacks") return findTouchedStacks(action);
  if (action.tool === "audit_tcg_barcode_receiving") return findOrderMeant(action);
  // Null for other tools: nothing here can tell what they would change.
  if (action.tool !== "db_upsert_record" && action.tool !== "db_delete_record") return null;
  const database = await openBotDatabase();
  const { workspaceId, botId, name } = placeFor(database, action, task);
  const records = recordsIn(action, database.findEntries(workspaceId, botId, name));
  // A deletion usually gives just "recordId", a save the ids of its records. The set keeps an id
  // that is written in both places from being listed twice.
  const ids = new Set([actionText(action, "recordId"), ...records.map(({ id }) => String(id ?? ""))]);
  const entries = [...ids].map((id) => database.store.collections[recordKey(workspaceId, botId, name, id)]);
  // Deleted entries stay in the store with a flag and are passed over. New ids have no entry, so a
  // step that only adds gives an empty list.
  return entries.flatMap((entry) => (entry && !entry.deleted ? [lineOf(entry)] : []));
}

function lineOf({ id, record }: BotDbRecordEntry): string {
  // JSON leaves out fields that are undefined, so the time of the last change is gone. The known
  // lines rely on this: an entry saved again with the same fields in the same order gives the same
  // line.
  return JSON.stringify({ id, ...record, updatedAt: undefined });
}

function nothingFits(known: readonly string[], elsewhere: readonly string[]): string {
  // Says "here" only when lists exist in other projects, so that the model doesn't take the answer
  // for the whole of what is kept.
  const here = known.length > 0 ? `There is ${known.map((name) => `"${name}"`).join(", ")}.` : `Nothing was kept ${elsewhere.length > 0 ? "here " : ""}so far.`;
  const others = elsewhere.length > 0 ? `\nYour lists in the owner's other projects, to which "open_project" goes:\n${elsewhere.join("\n")}` : "";
  return `No record fits. ${here}${others}`;
}

/** Only their names: which company the owner means, his words say, or he himself. */
function listsElsewhere(database: BotWorkspaceDatabase, places: ReturnType<typeof placesOf>): string[] {
  const [{ botId }] = places;
  // Projects that the query has already searched are left out, or their lists would be offered a
  // second time.
  const others = projectHub.getState().projects.filter(({ id }) => places.every(({ workspaceId }) => workspaceId !== id));
  return others.flatMap(({ id: workspaceId, name }) => {
    // Looks under the bot's own id, so lists shared by all bots aren't counted.
    const lists = collectionsIn(database, { workspaceId, botId, note: "" }).map((list) => `"${list}" (${database.findEntries(workspaceId, botId, list).length})`);
    return lists.length > 0 ? [`• "${name}": ${lists.join(", ")}`] : [];
  });
}

async function troubleOfSaving(): Promise<string> {
  // Empty once everything is on the disk. Otherwise the sentence begins with a space, as it is put
  // right behind the message of success.
  const saved = await (await openBotDatabase()).whenSaved();
  return saved.ok ? "" : ` But it isn't on the disk yet: ${saved.error} The studio goes on trying.`;
}
