import { z } from "zod";
import { createId } from "#common/ids.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { addAuditReceipt } from "#platform/audit/audit-receipts.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { AuditOperations, FleetCore, RemoteAuditEntry } from "./fleet-types.ts";

const mostEntries = 250;

const entrySchema: z.ZodType<RemoteAuditEntry> = z.object({
  id: z.string(),
  timestamp: z.number(),
  isoTime: z.string(),
  controllerDevice: z.string(),
  targetDevice: z.string(),
  targetOs: z.string(),
  actionType: z.enum(["session_start", "session_end", "session_rejected", "settings_updated", "bot_switched"]),
  summary: z.string(),
  details: z.string().optional(),
});

/** Who has worked on which of the owner's devices, newest first. */
export const remoteAuditLog = storedRecord<readonly RemoteAuditEntry[]>({
  key: "daravor_remote_audit_log_v1", schema: entriesOf(entrySchema), initial: [],
});

export function createAuditOperations(core: FleetCore): AuditOperations {
  return {
    recordRemoteAuditEntry(entry) {
      const now = Date.now();
      const full = { id: createId("ra"), timestamp: now, isoTime: new Date(now).toISOString(), ...entry };
      remoteAuditLog.update((earlier) => [full, ...earlier].slice(0, mostEntries));
      core.update({ remoteAuditLog: remoteAuditLog.getState() });
      const { actionType: action, targetDevice: target, controllerDevice, summary } = entry;
      const outcome = action === "session_rejected" ? "denied" : "done";
      addAuditReceipt({ category: "remote_session", action, target, outcome, actor: controllerDevice, metadataSummary: summary }, resolveCompanyWorkspaceIdentity({}).companyEntityId);
    },
  };
}
