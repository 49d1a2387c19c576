import type { WorkspaceFacts } from "#common/operations/mission-operations.ts";
import { counted } from "#common/text/counted.ts";
import type { AtlasModuleCard } from "../atlas/atlas-modules.ts";
import type { DirectorPageAudit } from "#projects/director/report/director-record.ts";

export interface MissionQa {
  /** Pages of the app, each as it was checked last. */
  passedCount: number;
  failedCount: number;
  /** Of the last run in several browsers, "IDLE" without one. */
  overallVerdict: "PASS" | "FAIL" | "IDLE";
}

/** The workspace that is being built, as far as it is known. */
export interface MissionSnapshot {
  /** The project folder in hand, "" for none. */
  workspacePath: string;
  /** What its folder tells stands here, as far as it tells anything. */
  isRead: boolean;
  reportTail: { branchName: string | null };
  progress: {
    build: { pausedAtReviewBeforeLive: boolean; doneSteps: number; totalSteps: number };
    qa: MissionQa;
  };
  /** What has happened since the owner last looked; null for nothing. */
  catchUpDigest: { headline: string; items: readonly string[] } | null;
  recentDiffs: WorkspaceFacts["recentDiffs"];
  /** The places of the app, as the phone shows them. */
  atlasModules: readonly AtlasModuleCard[];
}

export const emptySnapshot: MissionSnapshot = {
  workspacePath: "",
  isRead: false,
  reportTail: { branchName: null },
  progress: { build: { pausedAtReviewBeforeLive: false, doneSteps: 0, totalSteps: 0 }, qa: { passedCount: 0, failedCount: 0, overallVerdict: "IDLE" } },
  catchUpDigest: null,
  recentDiffs: [],
  atlasModules: [],
};

/** Each page counts as it was found the last time. The verdict is that of the last run in several browsers. */
export function countQa(pageAudits: readonly DirectorPageAudit[], overallVerdict: MissionQa["overallVerdict"]): MissionQa {
  const newest = new Map<string, DirectorPageAudit>();
  for (const audit of pageAudits) if (!newest.has(audit.url)) newest.set(audit.url, audit);
  const passedCount = [...newest.values()].filter(({ healthy }) => healthy).length;
  return { passedCount, failedCount: newest.size - passedCount, overallVerdict };
}

/** From commits and finished steps. */
export function digestOf(commits: WorkspaceFacts["commitsSince"], finishedSteps: readonly string[]): MissionSnapshot["catchUpDigest"] {
  const parts = [commits.length > 0 && counted(commits.length, "commit"), finishedSteps.length > 0 && counted(finishedSteps.length, "finished step")].filter(Boolean);
  if (parts.length === 0) return null;
  return { headline: `${parts.join(" and ")} since you last looked`, items: [...finishedSteps, ...commits.map(({ subject }) => subject)] };
}
