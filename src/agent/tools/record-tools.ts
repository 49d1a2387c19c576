import { z } from "zod";
import type { BotWorkspaceDatabase } from "#bots/database/bot-workspace-database.ts";
import { workspaceOf } from "#bots/database/bot-workspace.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { sharedBotId, type BotDbRecordEntry } from "#common/bots/bot-database.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ExtendedTool } from "./extended-tools.ts";
import { noteKnownLines } from "./known-lines.ts";
import { asOutsideOutput } from "./outside-output.ts";

const mostAtOnce = 2_000;
const usualLimit = 50;

const fieldsSchema = z.record(z.string(), z.unknown());
const recordsSchema = z.union([z.array(fieldsSchema).min(1), fieldsSchema.transform((record) => [record])]);
const querySchema = z.object({
  search: z.string().optional().catch(undefined),
  filter: fieldsSchema.optional().catch(undefined),
  sortBy: z.string().optional().catch(undefined),
  limit: z.coerce.number().int().min(1).max(mostAtOnce).catch(usualLimit),
});

export const queryRecords: ExtendedTool = async (action, { logActivity, task }) => {
  const database = await openBotDatabase();
  const { limit, ...query } = querySchema.parse(action);
  const [workspaceId, botId] = placeOf(task);
  const named = actionText(action, "collection").trim();
  const { collections, sharedCollections, uiState } = database.getBotSnapshotForUi(workspaceId, botId);
  const found = [[botId, collections], [sharedBotId, sharedCollections]].flatMap(([owner, known]) =>
    Object.keys(known).filter((name) => !named || name === named).map((name) => ({
      name, isShared: owner === sharedBotId, entries: database.findEntries(workspaceId, String(owner), name, { ...query, limit: mostAtOnce }),
    })));
  const count = found.reduce((sum, { entries }) => sum + entries.length, 0);
  logActivity(action.tool, `Found ${count} record(s)${named && ` in "${named}"`}`);

  const texts = found.filter(({ entries }) => entries.length > 0).map(({ name, isShared, entries }) => {
    const shown = entries.slice(0, limit);
    const label = `${name}.json`;
    const heading = `=== ${name}${isShared ? " (shared by all bots)" : ""}: ${shown.length} of ${entries.length} ===`;
    return [heading, textOf(shown.filter((entry) => !entry.hasReadOutside), label, task), textOf(shown.filter((entry) => entry.hasReadOutside), label, task, true)]
      .filter(Boolean).join("\n");
  });
  return texts.join("\n\n") || nothingFound(named, [...Object.keys(collections), ...Object.keys(sharedCollections)]);
};

export const upsertRecord: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const { data: records } = recordsSchema.safeParse(action.records ?? action.record);
  if (!records) return '⚠️ db_upsert_record needs a "record" with its fields, such as {"name": "Oolong", "price": 9}.';
  const database = await openBotDatabase();
  signal.throwIfAborted();
  const [workspaceId, botId] = placeOf(task, action);
  const origin = { hasReadOutside: getUntrustedInputTaint(task.sessionId).hasReadOutside };
  const entries = records.map((record) => database.upsertRecord(workspaceId, botId, actionText(action, "collection"), record, origin));
  for (const entry of entries) noteKnownLines(task, lineOf(entry));
  const [{ collectionName = "", id = "" } = {}] = entries;
  const what = entries.length === 1 ? `"${id}"` : `${entries.length} records`;
  logActivity(action.tool, `Saved ${what} in "${collectionName}"`);
  return afterSaving(database, `✅ Saved ${what} in "${collectionName}".`);
};

export const deleteRecord: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const recordId = actionText(action, "recordId");
  const collection = actionText(action, "collection");
  const database = await openBotDatabase();
  signal.throwIfAborted();
  const [workspaceId, botId] = placeOf(task, action);
  const isThere = database.listRecords(workspaceId, botId, collection, { limit: mostAtOnce, filter: { id: recordId } }).length > 0;
  if (!isThere) return `⚠️ There is no record "${recordId}" in "${collection}". db_query_records tells which there are.`;
  database.deleteRecord(workspaceId, botId, collection, recordId);
  logActivity(action.tool, `Deleted "${recordId}" from "${collection}"`);
  return afterSaving(database, `✅ Deleted "${recordId}" from "${collection}".`);
};

/** A task works with what its own bot keeps, and with what all bots share. */
function placeOf(task: TaskFacts, action?: AgentAction): [workspaceId: string, botId: string] {
  const { id } = botManager.resolveTargetBot(task.botId || "active");
  return [workspaceOf(id, task.project?.id), action?.shared === true ? sharedBotId : id];
}

/** "" for none. What others may have led comes back as it once came in. */
function textOf(entries: readonly BotDbRecordEntry[], label: string, task: TaskFacts, wasFetched = false): string {
  return entries.length > 0 ? asOutsideOutput(entries.map(lineOf).join("\n"), label, task, wasFetched) : "";
}

function lineOf({ record: { updatedAt: _, ...fields } }: BotDbRecordEntry): string {
  return JSON.stringify(fields);
}

function nothingFound(collection: string, known: readonly string[]): string {
  const others = known.length > 0 ? `There is ${known.map((name) => `"${name}"`).join(", ")}.` : "Nothing was kept so far.";
  return `No record${collection && ` in "${collection}"`} fits. ${others}`;
}

async function afterSaving(database: BotWorkspaceDatabase, text: string): Promise<string> {
  const saved = await database.whenSaved();
  return saved.ok ? text : `⚠️ It shows in the studio, but isn't stored yet: ${saved.error} The studio goes on trying.`;
}
