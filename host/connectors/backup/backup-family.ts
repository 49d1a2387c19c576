/*
 * Offers the backup operations and keeps track of the runs in progress. Each run is held with its
 * own abort controller under its `runId`, by which a stop finds it. Whoever calls the returned
 * function gets the same operations, so the limit of one run to a workspace holds across all of
 * them.
 */
import type { BackupOperations } from "#common/operations/connector-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import type { OperationFamily } from "../../operations/operation-family.ts";
import { askService, type Ask } from "../ask-service.ts";
import { backUpJobber, tryJobberKey } from "./jobber-backup.ts";

/** Copies what a service holds for the owner into his downloads. */
export function backupFamily(vault: Pick<VaultOperations, "vaultList" | "vaultGetCredentials" | "vaultSave">, folder: string, ask: Ask = askService): OperationFamily {
  const running = new Map<string, { workspaceId: string; stop: AbortController }>();
  const operations: BackupOperations = {
    async jobberFullBackupExecute(request) {
      const { runId, workspaceId } = request;
      // Two would take each other's place in line, and each other's key.
      if ([...running.values()].some((run) => run.workspaceId === workspaceId)) return { ok: false, summaryMarkdown: "A backup of Jobber is being made already. Nothing new was begun." };
      const stop = new AbortController();
      // No `await` lies between the check and this, so two calls can't both get through.
      running.set(runId, { workspaceId, stop });
      return backUpJobber(request, { vault, ask, folder, signal: stop.signal }).finally(() => running.delete(runId));
    },
    jobberTryKey: ({ key }) => tryJobberKey(key, ask),
    // Does nothing for a run that is unknown or over, and doesn't wait for the run to end.
    jobberFullBackupStop: async ({ runId }) => running.get(runId)?.stop.abort(),
  };
  return () => operations;
}
