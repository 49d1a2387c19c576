import { z } from "zod";
import { readableField, readableList, readableText } from "#common/readable.ts";

const now = () => Date.now();

/** Who may write to the project's repository and plan files at the moment. */
export const turnBatonSchema = z.object({
  activeTurnOwner: z.enum(["IDLE", "CODING_AGENT", "VYRA_DIRECTOR"]).catch("IDLE"),
  ownerSince: z.number().catch(now),
  /** The state of the repository at the last hand-back. */
  repoQuiescent: z.boolean().catch(true),
  gitLockPresent: z.boolean().catch(false),
  activeDirectiveId: readableField(z.string()),
  /** What the owner has written to the coding agent himself. Without it, the turn is for a milestone, and timed. */
  ownersWords: readableField(z.string()),
  /** No program has fetched the task yet. */
  isWaiting: readableField(z.boolean()),
  lastSyncedGitHead: readableField(z.string()),
  /** The project's files as the coding agent took them over, and after its turn as it left them when they passed. */
  checkpointTag: readableField(z.string()),
  /** Brings back what the watchdog took away. */
  rollbackUndoRef: readableField(z.string()),
  /** Newest first. */
  lastFilesUpdatedByDirector: readableList(z.string()),
});
export type TurnBatonState = z.infer<typeof turnBatonSchema>;

export const autopilotTelemetrySchema = z.object({
  activeMilestoneId: z.string().nullable().catch(null),
  activeMilestoneTitle: z.string().nullable().catch(null),
  currentPhase: z
    .enum(["idle", "awaiting_coding_agent", "running_playwright_qa", "running_build_and_tests", "halted_stuck"])
    .catch("idle"),
  milestoneStartedAt: z.number().nullable().catch(null),
  elapsedSeconds: z.number().catch(0),
  attemptCount: z.number().catch(1),
  maxAttempts: z.number().catch(3),
  watchdogTier: z.enum(["IDLE", "ON_TRACK", "SLOW_WARNING", "STUCK_HALTED"]).catch("IDLE"),
  lastHeartbeatAt: z.number().catch(now),
  lastBuildExitCode: z.number().nullable().catch(null),
  lastQaConsoleErrors: z.number().catch(0),
  lastAntiStubPassed: z.boolean().catch(true),
  isPaused: z.boolean().catch(false),
});
export type AutopilotTelemetry = z.infer<typeof autopilotTelemetrySchema>;

/** One hand-off between the director and the coding agent. */
export const bridgeTranscriptEntrySchema = z.object({
  id: z.string(),
  projectId: z.string(),
  timestamp: z.number(),
  sender: z.enum(["VYRA_DIRECTOR", "CODING_AGENT", "USER_OVERRIDE", "WATCHDOG"]),
  platform: readableText,
  milestoneId: readableField(z.string()),
  gitHeadHash: readableField(z.string()),
  /** One line for the owner. */
  summary: readableText,
  fullPayload: readableText,
  filesTouched: readableField(z.array(z.string())),
  verificationStatus: z.enum(["pending", "passed", "failed_retry", "rolled_back"]),
});
export type BridgeTranscriptEntry = z.infer<typeof bridgeTranscriptEntrySchema>;
