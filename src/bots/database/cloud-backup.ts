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
import { asHere, asInCloud, workspacesIn } from "./cloud-places.ts";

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
/** The cloud keeps a copy for each workspace that it is told of. In this one lie the data of all, so that each of the owner's companies finds its own. */
const wholeCopy = "default";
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
  #restoredAt = 0;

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

    // What another device has sent would be gone with the copy that this one takes the place of.
    const brought = this.#isCurrent() ? null : await this.#bring(workspaceId);
    if (brought && !brought.ok && brought.error !== "HTTP_404") return { ok: false, backedUpAt: lastAt, skippedReason: brought.error };

    let isChanged = false;
    const stopListening = this.#records.subscribe(() => (isChanged = true));
    const snapshot = snapshotOf(this.#records);
    const answer = await ask("", { manual: isManual, workspaceId: wholeCopy, snapshot: asInCloud(snapshot) }, uploadReplySchema);
    stopListening();
    if (!answer.ok) return { ok: false, backedUpAt: lastAt, skippedReason: answer.error };

    const { backedUpAt = startedAt, skipped, reason } = answer.reply;
    keyValueStore.write(lastBackupKey, String(backedUpAt));
    if (skipped) return { ok: true, backedUpAt, skippedReason: reason ?? "SKIPPED" };
    // What came in meanwhile isn't in the copy.
    if (!isChanged) keyValueStore.write(dirtyKey, "false");
    const workspaces = workspacesIn(snapshot).add(workspaceId);
    this.#take({ lastCloudSyncByWorkspace: Object.fromEntries([...workspaces].map((id) => [id, backedUpAt])) });
    return { ok: true, backedUpAt };
  }

  async restoreSnapshotFromCloudR2(workspaceId = "default"): Promise<RestoreResult> {
    const answer = await this.#bring(workspaceId);
    if (!answer.ok) return { ok: false, restoredStatesCount: 0, restoredRecordsCount: 0, error: answer.told ?? answer.error };
    return { ok: true, ...answer.reply };
  }

  /** Brings what other devices have changed, and sends a backup where one is due. */
  async syncWithCloudD1(workspaceId: string): Promise<void> {
    this.#placeWaiting(workspaceId);
    if (!isGatewayOpen()) return;
    if (!this.#isCurrent()) await this.restoreSnapshotFromCloudR2(workspaceId);
    await this.backupSnapshotToCloudR2(workspaceId);
  }

  /** What came before its project was opened here belongs to that by now. */
  #placeWaiting(workspaceId: string): void {
    const { uiStates, collections } = this.#take(asHere(this.#records.store));
    const [remoteStates, remoteRecords] = [Object.values(uiStates), Object.values(collections)];
    if (remoteStates.length + remoteRecords.length === 0) return;
    this.#records.emit({
      type: "DARAVOR_DB_REMOTE_SYNC_APPLIED", workspaceId, syncedAt: Date.now(), remoteRecords, remoteStates,
      pulledStatesCount: remoteStates.length, pulledRecordsCount: remoteRecords.length,
    });
  }

  #isCurrent(): boolean {
    return Date.now() - this.#restoredAt < fiveMinutesMs;
  }

  async #bring(workspaceId: string): Promise<Answer<Omit<Extract<RestoreResult, { ok: true }>, "ok">>> {
    let answer = await ask(`?workspaceId=${wholeCopy}`, undefined, downloadReplySchema);
    // Earlier versions have sent each workspace's copy to a place of its own.
    if (answer.ok && countOf(answer.reply) === 0 && workspaceId !== wholeCopy) {
      answer = await ask(`?workspaceId=${encodeURIComponent(workspaceId)}`, undefined, downloadReplySchema);
    }
    if (!answer.ok) return answer;

    this.#restoredAt = Date.now();
    const { backedUpAt: syncedAt = Date.now() } = answer.reply;
    const snapshot = asHere(answer.reply.snapshot);
    const newer = this.#take(withWhatStayed(snapshot, this.#records.store));
    const remoteStates = Object.values(newer.uiStates);
    const remoteRecords = Object.values(newer.collections);
    const [restoredStatesCount, restoredRecordsCount] = [snapshot.uiStates, snapshot.collections].map((entries) => Object.keys(entries).length) as [number, number];
    this.#records.emit({
      type: "DARAVOR_DB_REMOTE_SYNC_APPLIED", workspaceId, syncedAt, remoteRecords, remoteStates,
      pulledStatesCount: restoredStatesCount, pulledRecordsCount: restoredRecordsCount,
    });
    return { ok: true, reply: { restoredStatesCount, restoredRecordsCount, backedUpAt: syncedAt } };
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

function countOf({ snapshot: { uiStates, collections } }: z.infer<typeof downloadReplySchema>): number {
  return Object.keys(uiStates).length + Object.keys(collections).length;
}

/** `told` is the gateway's own word on what is wrong. */
type Answer<Reply> = { ok: true; reply: Reply } | { ok: false; error: string; told?: string | undefined };

async function ask<Reply>(query: string, body: object | undefined, schema: z.ZodType<Reply>): Promise<Answer<Reply>> {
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
