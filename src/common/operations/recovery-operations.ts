import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const companySchema = z.string();
const eventSchema = z.object({
  /** Of two with the same one, the second is passed over. */
  id: z.string().optional(),
  companyEntityId: companySchema,
  /** "vault_change", "api_call", "human_approval" and others. */
  category: z.string(),
  action: z.string(),
  target: z.string(),
  outcome: z.string(),
  actor: z.string(),
  summary: z.string().optional(),
  /** When it happened; now where it is missing. */
  at: z.number().optional(),
});
/** Something that the owner may want to have proven later. Never holds a secret. */
export type AuditEvent = z.infer<typeof eventSchema>;

export interface ChainedAuditEvent extends AuditEvent {
  at: number;
  hash: string;
}

export interface RecoveryOperations {
  appendAuditEvents(events: AuditEvent[]): Promise<void>;
  verifyAuditChain(companyEntityId: string): Promise<{ valid: boolean; totalEntries: number; companyEntityId: string; headHash: string; reason?: string }>;
  /** Oldest first; the last ones, up to the limit. */
  readAuditEvents(request: { companyEntityId: string; limit: number }): Promise<{ entries: ChainedAuditEvent[] }>;
  exportRecoveryBundle(request: { passphrase: string; companyEntityId: string }): Promise<{
    ok: boolean; bundleJson?: string; keyFingerprint?: string; includedVaultRecords?: number; error?: string;
  }>;
  /** Changes nothing unless the whole kit opens. */
  importRecoveryBundle(request: { bundleJson: string; passphrase: string; companyEntityId: string }): Promise<{
    ok: boolean; keyFingerprint?: string; restoredVaultRecordsCount?: number; error?: string;
  }>;
}

const kitSchema = z.object({ passphrase: z.string(), companyEntityId: companySchema });

export const recoveryArguments: ArgumentSchemas<RecoveryOperations> = {
  appendAuditEvents: z.tuple([z.array(eventSchema)]),
  verifyAuditChain: z.tuple([companySchema]),
  readAuditEvents: z.tuple([z.object({ companyEntityId: companySchema, limit: z.number().int().positive() })]),
  exportRecoveryBundle: z.tuple([kitSchema]),
  importRecoveryBundle: z.tuple([kitSchema.extend({ bundleJson: z.string() })]),
};
