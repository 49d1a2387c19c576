import { z } from "zod";
import type { HeartbeatSample } from "./local-model-operations.ts";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const killSchema = z.object({
  pid: z.number().int().positive(),
  processName: z.string(),
  /** Ends it at once, where it would else be asked to end. */
  force: z.boolean(),
});
const qaSnapshotSchema = z.object({ label: z.string(), detail: z.string().optional() });

export interface CircuitBreakerState {
  /** The machine is too busy or too hot: what can wait, waits. */
  throttled: boolean;
  reason?: string;
  since?: number;
}

export interface FlaggedProcess {
  /** Stays the same as long as the process runs. */
  id: string;
  severity: "high" | "medium" | "low";
  title: string;
  detail: string;
  exePath?: string;
  pid?: number;
  processName?: string;
  flaggedAt: number;
}

export interface BusyProcess {
  pid: number;
  name: string;
  /** Of one processor, since the last look. */
  cpuPct: number;
  memoryMb: number;
  /** The studio has started it. */
  isOwn: boolean;
}

export interface SystemGuardDetail {
  heartbeat: { sample: HeartbeatSample; circuitBreaker: CircuitBreakerState };
  /** The oldest first. */
  history: HeartbeatSample[];
  securityVisibility: { anomalies: FlaggedProcess[] };
  flaggedProcesses: FlaggedProcess[];
  busiest: BusyProcess[];
  /** What the guard and the owner have done. The newest first. */
  auditTrail: { at: number; text: string }[];
}

/** The health of the owner's machine. Nothing is measured while no window asks. */
export interface SystemGuardOperations {
  systemGuardGetDetail(): Promise<SystemGuardDetail>;
  /** While true, this window gets "onSystemGuardDetail". */
  systemGuardFollow(isFollowing: boolean): Promise<void>;
  systemGuardHashExecutable(request: { exePath: string }): Promise<Outcome<{ sha256: string }>>;
  /** Only the hash leaves the machine. */
  systemGuardLookupHash(request: { sha256: string; apiKey: string }): Promise<
    Outcome<{ found: boolean; malicious: number; suspicious: number; harmless: number }>
  >;
  /** Only one that was flagged, and is still the same. */
  systemGuardKillProcess(request: z.infer<typeof killSchema>): Promise<Outcome>;
  /** Those that the studio had started for its own tasks, and that have outlived them. */
  systemGuardReapOrphans(request: { ownerConfirmed: boolean }): Promise<Outcome<{ reapedCount: number }>>;
  systemGuardExportReport(): Promise<Outcome<{ content: string; fileName: string }>>;
  /** How the machine stood around a test run, for the audit trail. */
  systemGuardRecordQaSnapshot(snapshot: z.infer<typeof qaSnapshotSchema>): Promise<void>;
}

export interface SystemGuardEvents {
  onSystemGuardDetail: SystemGuardDetail;
}

export const systemGuardArguments: ArgumentSchemas<SystemGuardOperations> = {
  systemGuardGetDetail: z.tuple([]),
  systemGuardFollow: z.tuple([z.boolean()]),
  systemGuardHashExecutable: z.tuple([z.object({ exePath: z.string().min(1) })]),
  systemGuardLookupHash: z.tuple([z.object({ sha256: z.string().regex(/^[\da-f]{64}$/), apiKey: z.string().min(1) })]),
  systemGuardKillProcess: z.tuple([killSchema]),
  systemGuardReapOrphans: z.tuple([z.object({ ownerConfirmed: z.boolean() })]),
  systemGuardExportReport: z.tuple([]),
  systemGuardRecordQaSnapshot: z.tuple([qaSnapshotSchema]),
};
