import { z } from "zod";
import type { CircuitBreakerState, HeartbeatSample } from "./local-model-operations.ts";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const killSchema = z.object({
  pid: z.number().int().positive(),
  /** Ends it at once, where it would else get a moment to end by itself. */
  force: z.boolean(),
});
const qaSnapshotSchema = z.object({ runId: z.string(), phase: z.enum(["pre", "post"]) });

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
  /** 0 where the system doesn't tell. */
  memoryMb: number;
  /** The studio has started it. */
  isOwn: boolean;
}

export interface SystemGuardDetail {
  heartbeat: { sample: HeartbeatSample; circuitBreaker: CircuitBreakerState };
  /** The oldest first. */
  history: readonly HeartbeatSample[];
  /** Those that may mean harm. */
  securityVisibility: { anomalies: readonly FlaggedProcess[] };
  flaggedProcesses: readonly FlaggedProcess[];
  busiest: readonly BusyProcess[];
  /** What the guard and the owner have done. The newest first. */
  auditTrail: readonly { at: number; text: string }[];
  /** What the guard can't see on this system; "" for nothing. */
  blindSpot: string;
}

/** The health of the owner's machine. Its processes rest unwatched while no window asks. */
export interface SystemGuardOperations {
  /** While true, this window gets "onSystemGuardDetail", the first at once. */
  systemGuardFollow(isFollowing: boolean): Promise<void>;
  /** Only of a program that was flagged. */
  systemGuardHashExecutable(request: { exePath: string }): Promise<Outcome<{ sha256: string }>>;
  /** Only one that was flagged, and is still the same. */
  systemGuardKillProcess(request: z.infer<typeof killSchema>): Promise<Outcome>;
  /** Those that the studio had started for its own tasks, and that have outlived them. Each is told once. */
  systemGuardReapOrphans(): Promise<Outcome<{ reapedCount: number }>>;
  /** How the machine stands before and after a test run, for the audit trail. */
  systemGuardRecordQaSnapshot(snapshot: z.infer<typeof qaSnapshotSchema>): Promise<void>;
}

export interface SystemGuardEvents {
  onSystemGuardDetail: SystemGuardDetail;
}

export const systemGuardArguments: ArgumentSchemas<SystemGuardOperations> = {
  systemGuardFollow: z.tuple([z.boolean()]),
  systemGuardHashExecutable: z.tuple([z.object({ exePath: z.string().min(1) })]),
  systemGuardKillProcess: z.tuple([killSchema]),
  systemGuardReapOrphans: z.tuple([]),
  systemGuardRecordQaSnapshot: z.tuple([qaSnapshotSchema]),
};
