import type { RegulatedDataPolicy } from "#common/guards/data-safety/regulated-data-policy.ts";
import type { FullAutoLease } from "#conversation/limits/full-auto-lease.ts";
import type { AppSettings } from "#settings/app-settings.ts";

export type AutonomyGear = AppSettings["autonomyGear"] | "full_auto_secure";

/** A note that the agent keeps for one company. */
export interface AgentMemory {
  id: string;
  category: string;
  title: string;
  content: string;
  companyEntityId: string;
  companyName: string;
  updatedAt: number;
}

/** One decision for the audit trail. */
interface AuditReceipt {
  category: string;
  action: string;
  target: string;
  outcome: string;
  actor: string;
  metadataSummary: string;
}

export interface AutonomyFields {
  autonomyGear: AutonomyGear;
  memories: readonly AgentMemory[];
  /** What the owner did while he had control. */
  userObservationLog: readonly string[];
}

export interface AutonomyMethods {
  /** Gives the lease that the full-auto gear runs under, null in the other gears. */
  setAutonomyGear(gear: AutonomyGear, options?: { allowedOrigins?: readonly string[]; ttlMs?: number }): FullAutoLease | null;
  /** The settings' gear again, once the lease has run out. */
  getEffectiveAutonomyGear(): AutonomyGear;
  getActiveFullAutoLease(): FullAutoLease | null;
  /** Gives the notes of all companies. */
  saveMemory(
    memory: Partial<Omit<AgentMemory, "updatedAt">> & Pick<AgentMemory, "title" | "content">,
  ): readonly AgentMemory[];
  recordAuditChainReceipt(receipt: AuditReceipt): void;
  evaluateCurrentRegulatedState(sources?: {
    filePaths?: readonly string[];
    rawPromptText?: string;
    contextContentText?: string;
  }): RegulatedDataPolicy;
}
