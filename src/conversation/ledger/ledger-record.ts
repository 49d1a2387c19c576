/*
 * Defines with zod what is stored of a chat's ledger, and derives the TypeScript types from the
 * same schemas, so that check and type can't drift apart. The smaller schemas for steps, archived
 * missions, videos and paid calls are built into one record. That record is exported wrapped with
 * a conversion for older data, and the ledger that other code works with adds two fields that
 * aren't stored.
 */
import { z } from "zod";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";
import { upToDate } from "#common/stored/stored-steps.ts";
import type { ExecutionMode } from "../limits/execution-mode.ts";
import { archiveLegacyChecklist } from "./archive-mission.ts";

/**
 * Steps have the same shape in the running mission and in the archive, so a new required field
 * here would be demanded of archived steps too.
 */
const checklistItemSchema = z.object({
  id: z.string(),
  label: z.string(),
  /** Steps of a plan are "general". */
  category: z.enum(["browser_action", "data_harvest", "local_verification", "user_question", "general"]),
  targetDomainOrEntity: z.string().optional(),
  /** ISO dates, for what is harvested. */
  dateRangeStart: z.string().optional(),
  dateRangeEnd: z.string().optional(),
  /** What proves the step done. */
  completenessRule: z.string(),
  status: z.enum(["pending", "in_progress", "verified"]),
  verifiedDetail: z.string().optional(),
  verifiedCount: z.number().optional(),
  updatedAt: z.number(),
});
export type MissionChecklistItem = z.infer<typeof checklistItemSchema>;

/**
 * Holds its own copy of the goal and the steps, as the fields for the current mission have room
 * for one mission only.
 */
const archivedMissionSchema = z.object({
  missionId: z.string(),
  goalSummary: z.string(),
  domainScope: z.string(),
  status: z.enum(["archived", "cancelled_by_user"]),
  checklist: z.array(checklistItemSchema),
  archivedAt: z.number(),
  reason: z.string(),
});
export type ArchivedMission = z.infer<typeof archivedMissionSchema>;

const watchedVideoSchema = z.object({
  canonicalKey: z.string(),
  url: z.string(),
  title: z.string(),
  topicSummary: z.string(),
  keyTakeaway: z.string(),
  watchedAt: z.number(),
});
export type WatchedVideoReceipt = z.infer<typeof watchedVideoSchema>;

/**
 * z.number() refuses NaN, so an unknown cost has to become a number before it is recorded here.
 */
const surgicalApiSpendSchema = z.object({
  mode: z.string(),
  costUsd: z.number(),
  promptTokens: z.number(),
  cachedTokens: z.number(),
  thoughtsTokens: z.number(),
  outputTokens: z.number(),
  timestamp: z.number(),
});
export type SurgicalApiSpendEntry = z.infer<typeof surgicalApiSpendSchema>;

/**
 * Fields with a default may be missing from what is stored, but are there after parsing, so
 * readers can use them unchecked. Optional ones can still be undefined, as missionChecklist can.
 * zod drops keys that an object schema doesn't name, so a new field must be added here to last.
 */
const recordSchema = z.object({
  sessionId: z.string(),
  goalSummary: z.string(),
  /** Shown to the model as they are. */
  hardConstraints: entriesOf(z.string()),
  /** By canonical key. */
  watchedVideos: entriesByName(watchedVideoSchema),
  /** By path. */
  auditedFiles: entriesByName(z.object({ filePath: z.string(), auditedAt: z.number(), note: z.string().optional() })),
  completedMilestones: entriesOf(z.string()),
  compactCount: z.number(),
  updatedAt: z.number(),
  missionId: z.string().optional(),
  /** Missing counts as active. */
  missionStatus: z.enum(["active", "paused_by_user", "archived", "cancelled_by_user", "completed"]).optional(),
  missionDomainScope: z.string().default(""),
  missionChecklist: entriesOf(checklistItemSchema).optional(),
  /** Oldest first. */
  archivedMissions: entriesOf(archivedMissionSchema).default([]),
  cancelledDomains: entriesOf(z.string()).default([]),
  lastVerifiedExportSummary: z.string().optional(),
  surgicalApiCallCount: z.number().default(0),
  surgicalApiSpendUsd: z.number().default(0),
  /** The last 20 calls. */
  surgicalApiHistory: entriesOf(surgicalApiSpendSchema).default([]),
});
/** What is stored of a ledger. */
export type LedgerRecord = z.infer<typeof recordSchema>;

/**
 * The bare recordSchema isn't exported, so other modules read stored ledgers through this one.
 */
export const ledgerRecordSchema = upToDate({ "ledgers/1": archiveLegacyChecklist }, recordSchema);

/** What a chat works on, what its owner called off, and what outlives a compaction of its history. */
export interface MissionLedger extends LedgerRecord {
  /**
   * Not in recordSchema, so it has to be filled in anew when a ledger is made from its record.
   */
  mode: ExecutionMode;
  scopeLockLabel: string | null;
}
