import { z } from "zod";
import type { BotDbRecordEntry, BotUiStateEntry } from "#common/bots/bot-database.ts";

const fields = z.record(z.string(), z.unknown());
const name = z.string().min(1).or(z.number().transform(String));
const owner = {
  workspaceId: name.optional().catch(undefined),
  botId: name.optional().catch(undefined),
};
const recordOwner = {
  ...owner,
  /** Of the collections that all bots of the workspace share. */
  shared: z.boolean().optional().catch(undefined),
  collectionName: name,
};

/** What a bot's app asks of the database. Nothing is answered: changes come as events. */
export const botDbBridgeMessageSchema = z.discriminatedUnion("type", [
  z.object({ type: z.literal("DARAVOR_DB_UPSERT_RECORD"), ...recordOwner, record: fields }),
  z.object({ type: z.literal("DARAVOR_DB_DELETE_RECORD"), ...recordOwner, recordId: name }),
  z.object({ type: z.literal("DARAVOR_DB_SET_STATE"), ...owner, patch: fields }),
  z.object({ type: z.literal("DARAVOR_DB_SET_PRIVACY"), ...owner, localOnly: z.boolean() }),
  z.object({
    type: z.enum(["DARAVOR_DB_SYNC_NOW", "DARAVOR_DB_BACKUP_NOW", "DARAVOR_DB_RESTORE_BACKUP", "DARAVOR_POLL_WAN_TELEMETRY"]),
    ...owner,
  }),
  z.object({ type: z.literal("DARAVOR_SET_CELLULAR_RELAY"), ...owner, enable: z.boolean().catch(false) }),
]);

type Fields = Record<string, unknown>;

/** What the database tells of its changes, whichever window or device they come from. */
export type BotDbChangeEvent =
  /** `patch` is the whole state after the change. */
  | { type: "DARAVOR_WORKSPACE_STATE_PATCH"; workspaceId: string; botId: string; patch: Fields; updatedAt: number }
  | { type: "DARAVOR_DB_RECORD_UPDATED"; workspaceId: string; botId: string; collectionName: string; record: Fields; updatedAt: number }
  | { type: "DARAVOR_DB_RECORD_DELETED"; workspaceId: string; botId: string; collectionName: string; recordId: string; updatedAt: number }
  | {
    type: "DARAVOR_DB_REMOTE_SYNC_APPLIED";
    workspaceId: string;
    pulledStatesCount: number;
    pulledRecordsCount: number;
    remoteRecords: BotDbRecordEntry[];
    remoteStates: BotUiStateEntry[];
    syncedAt: number;
  };
