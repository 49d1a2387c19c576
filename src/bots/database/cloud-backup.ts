import { z } from "zod";
import type { BotDbChanges } from "#common/bots/bot-database.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getAccountEmail, getDeviceInstallId } from "#platform/account-identity.ts";
import { request, type RequestOptions } from "#platform/http/request.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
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
const longestSilenceMs = 60_000;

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
  #lastRestoreAt = 0;

  constructor(records: BotRecordsStore, keep: (changes: Partial<BotDbChanges>) => void) {
    this.#records = records;
    this.#keep = keep;
  }

  /** To be called with each change. What stays on this device needs no backup. */
  noteChanges({ uiStates = {}, collections = {} }: Partial<BotDbChanges>): void {
    const leaving = [...Object.values(uiStates), ...Object.values(collections)]
      .find(({ workspaceId, botId }) => !this.#records.isBotLocalOnly(workspaceId, botId));
    if (leaving) this.markDirtyAndCheckDailyBackup(leaving.workspaceId);
  }

  markDirtyAndCheckDailyBackup(workspaceId: string): void {
    if (keyValueStore.read(dirtyKey) !== "true") keyValueStore.write(dirtyKey, "true");
    if (!gatewayAddress() || Date.now() - lastBackupAt() < dayMs) return;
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
    const answer = await ask("", {
      method: "POST", body: JSON.stringify({ manual: isManual, workspaceId, snapshot: snapshotOf(this.#records) }),
    }, uploadReplySchema);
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
    this.#lastRestoreAt = Date.now();
    const answer = await ask(`?workspaceId=${encodeURIComponent(workspaceId)}`, {}, downloadReplySchema);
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
    if (!gatewayAddress()) return;
    if (Date.now() - this.#lastRestoreAt >= fiveMinutesMs) await this.restoreSnapshotFromCloudR2(workspaceId);
    await this.backupSnapshotToCloudR2(workspaceId);
  }

  #take(loaded: object): BotDbChanges {
    const newer = this.#records.mergeLoadedStore(loaded);
    this.#keep(newer);
    return newer;
  }
}

function lastBackupAt(): number {
  return Number(keyValueStore.read(lastBackupKey)) || 0;
}

/** "" where nothing may leave, or there is nobody to send it to. */
function gatewayAddress(): string {
  return isLocalOnly(loadSettings()) ? "" : BrandConfig.activeCloudGatewayUrl;
}

/** `told` is the gateway's own word on what is wrong. */
async function ask<Reply>(
  query: string, options: RequestOptions, schema: z.ZodType<Reply>,
): Promise<{ ok: true; reply: Reply } | { ok: false; error: string; told?: string | undefined }> {
  const gateway = gatewayAddress();
  if (!gateway) return { ok: false, error: isLocalOnly(loadSettings()) ? "your settings keep everything on this computer." : "this studio isn't connected to a cloud." };
  const answer = await request(`${gateway}/v1/bot-db/snapshot${query}`, {
    ...options,
    headers: {
      ...(options.body !== undefined && { "Content-Type": "application/json" }),
      // Without an account, each installation is a guest of its own: nobody gets another's data.
      "X-User-Email": getAccountEmail() || `guest-${getDeviceInstallId()}@guest.invalid`,
      "X-Vyra-Client": getShellBridge() ? "desktop-shell" : getPhoneBridge() ? "phone-app" : "web",
    },
    firstByteMs: longestSilenceMs,
    silenceMs: longestSilenceMs,
    via: "host",
    isOwnersAddress: true,
  });
  try {
    if (answer.ok) return { ok: true, reply: schema.parse(await answer.response.json()) };
    if (answer.reason !== "status") return { ok: false, error: answer.error || "NETWORK_ERROR" };
    const { data } = errorReplySchema.safeParse(await answer.response.json().catch(() => null));
    return { ok: false, error: `HTTP_${answer.response.status}`, told: data?.error };
  } catch (error) {
    return { ok: false, error: reasonOf(error) || "NETWORK_ERROR" };
  }
}
