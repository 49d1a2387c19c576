import { z } from "zod";
import { withoutOwnPage } from "#bots/apps/own-page.ts";
import { workspaceOf } from "#bots/apps/workspace-of.ts";
import type { BotWorkspaceDatabase } from "#bots/database/bot-workspace-database.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { botKey, sharedBotId, type BotDbRecordEntry } from "#common/bots/bot-database.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ExtendedTool } from "./extended-tools.ts";
import { noteKnownLines } from "./known-lines.ts";
import { asOutsideOutput } from "./outside-output.ts";

const mostRecords = 2_000;

const fieldsSchema = z.record(z.string(), z.unknown());
const recordsSchema = z.union([z.array(fieldsSchema).min(1), fieldsSchema.transform((record) => [record])]);
const querySchema = z.object({
  search: z.string().catch(""),
  filter: fieldsSchema.optional().catch(undefined),
  sortBy: z.string().optional().catch(undefined),
  limit: z.coerce.number().int().min(1).max(mostRecords).catch(50),
});

export const queryRecords: ExtendedTool = async (action, { logActivity, task }) => {
  const database = await openBotDatabase();
  const [workspaceId, botId] = placeOf(task, { ...action, shared: false });
  const here = findIn(database, workspaceId, botId, action, task);
  // The owner may have had it made before there was a project.
  const found = here.texts.length > 0 || workspaceId === "default" ? here : findIn(database, "default", botId, action, task);
  logActivity(action.tool, `Found ${found.count} record(s)`);
  if (found.texts.length === 0) return nothingFits([...new Set([...here.names, ...found.names])]);
  return [...(found === here ? [] : ['Nothing fits in this project. Without a project there is the following; to change it there, add "withoutProject": true.']), ...found.texts].join("\n\n");
};

interface Found {
  texts: string[];
  count: number;
  /** Of all collections that are there. */
  names: string[];
}

function findIn(database: BotWorkspaceDatabase, workspaceId: string, botId: string, action: AgentAction, task: TaskFacts): Found {
  const { limit, ...query } = querySchema.parse(action);
  const wanted = actionText(action, "collection").trim();
  const { uiState, collections, sharedCollections } = database.getBotSnapshotForUi(workspaceId, botId);
  const own = Object.keys(withoutOwnPage(collections));
  const shared = Object.keys(sharedCollections);
  const find = (owner: string, names: readonly string[]) => (wanted ? [wanted] : names)
    .map((name) => ({ name, owner, entries: database.findEntries(workspaceId, owner, name, { ...query, limit: mostRecords }) }));
  const found = [...find(botId, own), ...find(sharedBotId, shared)].filter(({ entries }) => entries.length > 0);
  const texts = found.map(({ name, owner, entries }) => {
    const shown = entries.slice(0, limit);
    const readBack = (hasReadOutside: boolean) => {
      const lines = shown.filter((entry) => Boolean(entry.hasReadOutside) === hasReadOutside).map(lineOf);
      return lines.length > 0 ? asOutsideOutput(lines.join("\n"), `${name}.json`, task, hasReadOutside) : "";
    };
    const heading = `=== ${name}${owner === sharedBotId ? ", shared by all bots" : ""}: ${shown.length} of ${entries.length} ===`;
    return [heading, readBack(false), readBack(true)].filter(Boolean).join("\n");
  });
  const state = JSON.stringify(uiState);
  if (!wanted && state !== "{}" && state.toLowerCase().includes(query.search.trim().toLowerCase())) {
    const hasReadOutside = database.store.uiStates[botKey(workspaceId, botId)]?.hasReadOutside;
    texts.push(`=== What the app remembers ===\n${asOutsideOutput(state, "app.json", task, hasReadOutside)}`);
  }
  return { texts, count: found.reduce((sum, { entries }) => sum + entries.length, 0), names: [...own, ...shared] };
}

export const upsertRecord: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const { data: records } = recordsSchema.safeParse(action.records ?? action.record);
  if (!records) return '⚠️ db_upsert_record needs a "record" with its fields, such as {"name": "Oolong", "price": 9}.';
  const database = await openBotDatabase();
  signal.throwIfAborted();
  const place = placeOf(task, action);
  const origin = { hasReadOutside: getUntrustedInputTaint(task.sessionId).hasReadOutside };
  const collection = actionText(action, "collection");
  const entries = records.map((record) => database.upsertRecord(...place, collection, record, origin));
  for (const entry of entries) noteKnownLines(task, lineOf(entry));
  const [{ collectionName = "", id = "" } = {}] = entries;
  const what = `${entries.length === 1 ? `"${id}"` : `${entries.length} records`} in "${collectionName}"`;
  logActivity(action.tool, `Saved ${what}`);
  return `✅ Saved ${what}.${await troubleOfSaving()}`;
};

export const deleteRecord: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const [collection, id] = [actionText(action, "collection"), actionText(action, "recordId")];
  const what = `"${id}" in "${collection}"`;
  const database = await openBotDatabase();
  signal.throwIfAborted();
  if (!database.deleteRecord(...placeOf(task, action), collection, id)) {
    return `⚠️ There is no record ${what}. db_query_records tells which there are.`;
  }
  logActivity(action.tool, `Deleted ${what}`);
  return `✅ Deleted ${what}.${await troubleOfSaving()}`;
};

/** A task works with what its own bot keeps, or with what all bots share. */
function placeOf(task: TaskFacts, { shared, withoutProject }: AgentAction): [workspaceId: string, botId: string] {
  const { id } = botManager.resolveTargetBot(task.botId || "active");
  return [workspaceOf(id, (withoutProject !== true && task.project?.id) || "default"), shared === true ? sharedBotId : id];
}

function lineOf({ id, record }: BotDbRecordEntry): string {
  return JSON.stringify({ id, ...record, updatedAt: undefined });
}

function nothingFits(known: readonly string[]): string {
  return `No record fits. ${known.length > 0 ? `There is ${known.map((name) => `"${name}"`).join(", ")}.` : "Nothing was kept so far."}`;
}

async function troubleOfSaving(): Promise<string> {
  const saved = await (await openBotDatabase()).whenSaved();
  return saved.ok ? "" : ` But it isn't on the disk yet: ${saved.error} The studio goes on trying.`;
}
