import { z } from "zod";
import type { BotDbChanges } from "#common/bots/bot-database.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { askGateway, isGatewayOpen } from "#settings/ask-gateway.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { snapshotOf, withWhatStayed } from "./bot-db-snapshot.ts";
import type { BotRecordsStore } from "./bot-records-store.ts";

export interface BackupResult {
  ok: boolean;
  /** When the last backup was made that is there now; 0 for none. */
  backedUpAt: number;
  /** Why nothing was stored. */
  skippedReason?: string;
}

export type RestoreResult = { restoredStatesCount: number; restoredRecordsCount: number } & ({ ok: true; backedUpAt: number } | { ok: false; error: string });

const dirtyKey = "daravor_db_dirty_since_backup";
const lastBackupKey = "daravor_last_cloud_backup_ts";
const dayMs = 86_400_000;
const fiveMinutesMs = 300_000;
const restMs = 15_000;
const longestWaitMs = 60_000;

const uploadReplySchema = z.object({
  backedUpAt: z.coerce.number().positive().optional().catch(undefined),
  skipped: z.boolean().optional().catch(undefined),
  reason: z.string().optional().catch(undefined),
});
const partsSchema = z.record(z.string(), z.unknown()).catch({});
const snapshotSchema = z.object({ uiStates: partsSchema, collections: partsSchema, localOnlyPrivacyByKey: partsSchema });
const downloadReplySchema = z.object({
  snapshot: z.union([z.object({ snapshot: snapshotSchema }).transform(({ snapshot }) => snapshot), snapshotSchema])
    .catch({ uiStates: {}, collections: {}, localOnlyPrivacyByKey: {} }),
  backedUpAt: z.coerce.number().positive().optional().catch(undefined),
});
const errorReplySchema = z.object({ error: z.string().min(1) });

/** A copy in the owner's cloud: once a day after a change, and when he asks for it. */
export class CloudBackup {
  readonly #records: BotRecordsStore;
  readonly #keep: (changes: Partial<BotDbChanges>) => void;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** By workspace: the cloud has a copy for each. */
  readonly #restoredAt = new Map<string, number>();

  constructor(records: BotRecordsStore, keep: (changes: Partial<BotDbChanges>) => void) {
    this.#records = records;
    this.#keep = keep;
  }

  /** To be called with each change. What stays on this device needs no backup. */
  noteChanges({ uiStates = {}, collections = {}, localOnlyPrivacyByKey = {} }: Partial<BotDbChanges>): void {
    const leaving = [...Object.values(uiStates), ...Object.values(collections)]
      .find(({ workspaceId, botId }) => !this.#records.isBotLocalOnly(workspaceId, botId));
    // What the bot has kept until then is in no backup.
    const released = Object.keys(localOnlyPrivacyByKey).find((key) => !localOnlyPrivacyByKey[key]);
    const workspaceId = leaving?.workspaceId ?? released?.split("::")[0];
    if (workspaceId) this.markDirtyAndCheckDailyBackup(workspaceId);
  }

  markDirtyAndCheckDailyBackup(workspaceId: string): void {
    if (keyValueStore.read(dirtyKey) !== "true") keyValueStore.write(dirtyKey, "true");
    if (!isGatewayOpen() || Date.now() - lastBackupAt() < dayMs) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.backupSnapshotToCloudR2(workspaceId), restMs);
  }

  async backupSnapshotToCloudR2(workspaceId = "default", isManual = false): Promise<BackupResult> {
    const lastAt = lastBackupAt();
    const startedAt = Date.now();
    if (startedAt - lastAt < (isManual ? fiveMinutesMs : dayMs)) {
      return { ok: true, backedUpAt: lastAt, skippedReason: isManual ? "MANUAL_COOLDOWN_5M" : "AUTO_COOLDOWN_24H" };
    }
    if (!isManual && keyValueStore.read(dirtyKey) !== "true") {
      return { ok: true, backedUpAt: lastAt, skippedReason: "NO_CHANGES_SINCE_LAST_BACKUP" };
    }

    let isChanged = false;
    const stopListening = this.#records.subscribe(() => (isChanged = true));
    const answer = await ask("", { manual: isManual, workspaceId, snapshot: snapshotOf(this.#records) }, uploadReplySchema);
    stopListening();
    if (!answer.ok) return { ok: false, backedUpAt: lastAt, skippedReason: answer.error };

    const { backedUpAt = startedAt, skipped, reason } = answer.reply;
    keyValueStore.write(lastBackupKey, String(backedUpAt));
    if (skipped) return { ok: true, backedUpAt, skippedReason: reason ?? "SKIPPED" };
    // What came in meanwhile isn't in the copy.
    if (!isChanged) keyValueStore.write(dirtyKey, "false");
    this.#take({ lastCloudSyncByWorkspace: { [workspaceId]: backedUpAt } });
    return { ok: true, backedUpAt };
  }

  async restoreSnapshotFromCloudR2(workspaceId = "default"): Promise<RestoreResult> {
    this.#restoredAt.set(workspaceId, Date.now());
    const answer = await ask(`?workspaceId=${encodeURIComponent(workspaceId)}`, undefined, downloadReplySchema);
    if (!answer.ok) return { ok: false, restoredStatesCount: 0, restoredRecordsCount: 0, error: answer.told ?? answer.error };

    const { snapshot, backedUpAt: syncedAt = Date.now() } = answer.reply;
    const newer = this.#take(withWhatStayed(snapshot, this.#records.store));
    const remoteStates = Object.values(newer.uiStates);
    const remoteRecords = Object.values(newer.collections);
    const counts = { states: Object.keys(snapshot.uiStates).length, records: Object.keys(snapshot.collections).length };
    this.#records.emit({
      type: "DARAVOR_DB_REMOTE_SYNC_APPLIED", workspaceId, syncedAt, remoteRecords, remoteStates,
      pulledStatesCount: counts.states, pulledRecordsCount: counts.records,
    });
    return { ok: true, restoredStatesCount: counts.states, restoredRecordsCount: counts.records, backedUpAt: syncedAt };
  }

  /** Brings what other devices have changed, and sends a backup where one is due. */
  async syncWithCloudD1(workspaceId: string): Promise<void> {
    if (!isGatewayOpen()) return;
    if (Date.now() - (this.#restoredAt.get(workspaceId) ?? 0) >= fiveMinutesMs) await this.restoreSnapshotFromCloudR2(workspaceId);
    await this.backupSnapshotToCloudR2(workspaceId);
  }

  #take(loaded: object): BotDbChanges {
    const newer = this.#records.mergeLoadedStore(loaded);
    this.#keep(newer);
    return newer;
  }
}

function lastBackupAt(): number {
  const at = Number(keyValueStore.read(lastBackupKey)) || 0;
  // The clock was wrong then. Until that day comes, there would be no backup.
  return at > Date.now() + dayMs ? 0 : at;
}

/** `told` is the gateway's own word on what is wrong. */
async function ask<Reply>(
  query: string, body: object | undefined, schema: z.ZodType<Reply>,
): Promise<{ ok: true; reply: Reply } | { ok: false; error: string; told?: string | undefined }> {
  if (!isGatewayOpen()) {
    return { ok: false, error: isCloudGatewayConnected() ? "your settings keep everything on this computer." : "this studio isn't connected to a cloud." };
  }
  const client = getShellBridge() ? "desktop-shell" : getPhoneBridge() ? "phone-app" : "web";
  const answer = await askGateway(`/v1/bot-db/snapshot${query}`, { ...(body && { body }), headers: { "X-Vyra-Client": client }, longestWaitMs });
  if (!answer.ok) {
    const told = errorReplySchema.safeParse(answer.body).data?.error;
    return { ok: false, error: answer.status === undefined ? answer.error || "NETWORK_ERROR" : `HTTP_${answer.status}`, told };
  }
  const { data: reply, error } = schema.safeParse(answer.body);
  return reply ? { ok: true, reply } : { ok: false, error: reasonOf(error, "NETWORK_ERROR") };
}
