import type { RegulatedDataPolicy } from "#common/guards/data-safety/regulated-data-policy.ts";
import type { FullAutoLease } from "#conversation/limits/full-auto-lease.ts";
import type { AuditReceipt } from "#platform/audit/audit-receipts.ts";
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
  /** Written after others' words were read: some of them may stand in it. */
  hasReadOutside?: true | undefined;
}

export interface AutonomyFields {
  /** As it was last chosen; `getEffectiveAutonomyGear` says what holds. */
  autonomyGear: AutonomyGear;
  /** "always_full": every page is opened on screen. */
  browserLaunchMode: AppSettings["browserLaunchMode"];
  /** Of all companies. */
  memories: readonly AgentMemory[];
  /** What the owner did while he had control, the newest last. */
  userObservationLog: readonly string[];
}

/** Where no chat is named, the one on screen is meant. */
export interface AutonomyMethods {
  /** Gives the lease that the full-auto gear runs under, null in the other gears. */
  setAutonomyGear(gear: AutonomyGear, options?: { allowedOrigins?: readonly string[]; ttlMs?: number }): FullAutoLease | null;
  /** The settings' gear wherever no lease holds: in other chats, for other companies, and once it has run out. */
  getEffectiveAutonomyGear(sessionId?: string): AutonomyGear;
  getActiveFullAutoLease(sessionId?: string): FullAutoLease | null;
  /** Whether click, type and login need the owner's approval. */
  isSafeModeInForce(sessionId?: string): boolean;
  /** What is about the owner himself holds for each of his companies. Gives the notes of all of them. */
  saveMemory(
    memory: Partial<Omit<AgentMemory, "updatedAt">> & Pick<AgentMemory, "title" | "content">,
    options?: { isPersonal?: boolean },
  ): readonly AgentMemory[];
  recordAuditChainReceipt(receipt: AuditReceipt): void;
  evaluateCurrentRegulatedState(sources?: {
    filePaths?: readonly string[];
    rawPromptText?: string;
    contextContentText?: string;
  }): RegulatedDataPolicy;
}
