// Not built yet.
import type { PlaybookStep, SitePlaybook } from "./playbook-types.ts";

interface SelfHealResult {
  staged: boolean;
  promoted: boolean;
  consecutiveCleanRuns: number;
  /** The repaired workflow, once it was promoted. */
  healedMacro?: SitePlaybook;
}

interface StepHealResult extends SelfHealResult {
  escalateToCloudTeacher: boolean;
  repairCountUsed: number;
  reason?: string;
}

/** In one task. Who needs more should learn the whole workflow anew. */
export const maxStepRepairsPerRun = 3;

/** Another first step that worked on this page; the second time in a row it is taken over. */
export function stageSelfHealedTrigger(_repair: {
  rawUrl: string;
  pageTitle?: string;
  summaryText?: string;
  repairedStep: PlaybookStep;
  confirmationSignal: string;
  playbookHashOverride?: string;
}): SelfHealResult {
  return { staged: false, promoted: false, consecutiveCleanRuns: 0 };
}

/** The same for any step of a known workflow. */
export function stageSelfHealedStepRepair({ sessionRepairCount }: {
  rawUrl: string;
  playbookHash: string;
  stepIndex: number;
  repairedStep: PlaybookStep;
  confirmationSignal: string;
  sessionRepairCount: number;
  pageTitle?: string;
}): StepHealResult {
  const nothing = { staged: false, promoted: false, consecutiveCleanRuns: 0, escalateToCloudTeacher: false };
  return { ...nothing, repairCountUsed: sessionRepairCount, reason: "playbook_not_found" };
}
