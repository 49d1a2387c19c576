import { z } from "zod";
import { changeTimesSchema, mergeCopies } from "../stored/merge-copies.ts";

const fields = z.record(z.string(), z.unknown());
const entry = {
  workspaceId: z.string(),
  botId: z.string(),
  updatedAt: z.number(),
  /** 1 for the first write, one more with each change. */
  syncVersion: z.number(),
  /** Changed since the last backup. */
  dirty: z.boolean(),
  /** A model wrote it after it had read something from outside. */
  hasReadOutside: z.literal(true).optional(),
  /** Of an entry that was changed since it is there. */
  partTimes: changeTimesSchema.optional(),
};

export const botUiStateEntrySchema = z.object({ ...entry, state: fields });
/** What a bot's app remembers of itself. */
export type BotUiStateEntry = z.infer<typeof botUiStateEntrySchema>;

export const botDbRecordEntrySchema = z.object({
  ...entry,
  id: z.string(),
  collectionName: z.string(),
  /** Holds `id` and `updatedAt` too. */
  record: fields,
  /** In small letters, cut where it is long. */
  searchText: z.string(),
  /** It stays, so that other devices hear of it. */
  deleted: z.boolean(),
});
export type BotDbRecordEntry = z.infer<typeof botDbRecordEntrySchema>;

export const botDbStoreSchema = z.object({
  version: z.literal(1),
  lastCloudSyncByWorkspace: z.record(z.string(), z.number()),
  localOnlyPrivacyByKey: z.record(z.string(), z.boolean()),
  /** By `botKey`. */
  uiStates: z.record(z.string(), botUiStateEntrySchema),
  /** By `recordKey`. */
  collections: z.record(z.string(), botDbRecordEntrySchema),
});
/** What all bots of all projects keep. */
export type BotDbStore = z.infer<typeof botDbStoreSchema>;

/** What has changed in it. */
export const botDbChangesSchema = botDbStoreSchema.omit({ version: true });
export type BotDbChanges = z.infer<typeof botDbChangesSchema>;

const longestSearchText = 4_096;

export function searchTextOf(record: Readonly<Record<string, unknown>>): string {
  return JSON.stringify(record).toLowerCase().slice(0, longestSearchText);
}

/** Two windows may have changed different fields. The very same entry comes back where the other tells nothing new. */
export function mergeEntries<Entry extends BotUiStateEntry | BotDbRecordEntry>(own: Entry, other: Entry): Entry {
  const merged = mergeCopies(own, other);
  if (merged === own || !("record" in merged)) return merged;
  const { deleted } = (other.updatedAt > own.updatedAt ? other : own) as BotDbRecordEntry;
  return { ...merged, deleted, searchText: searchTextOf(merged.record) };
}

export const noBotDbChanges = (): BotDbChanges => ({ uiStates: {}, collections: {}, localOnlyPrivacyByKey: {}, lastCloudSyncByWorkspace: {} });

/** Lays later changes over earlier ones. */
export function addBotDbChanges(earlier: BotDbChanges, later: Partial<BotDbChanges>): void {
  for (const [part, entries] of Object.entries(later)) Object.assign(earlier[part as keyof BotDbChanges], entries);
}

/** In place of a bot, for collections that all bots of a workspace share. */
export const sharedBotId = "__shared__";

export const botKey = (workspaceId: string, botId: string): string => `${workspaceId}::${botId}`;
export const recordKey = (workspaceId: string, botId: string, collectionName: string, id: string): string =>
  `${botKey(workspaceId, botId)}::${collectionName}::${id}`;
