// Not built yet.
import type { PlaybookStep, SitePlaybook } from "../playbooks/playbook-types.ts";

interface SiteLearningRun {
  rawUrl: string;
  pageTitle: string;
  intentCategory?: string;
  intentSummary: string;
  executedSteps: readonly PlaybookStep[];
  confirmationSignal: string;
  observedUrlAfter?: string;
  useP2LlmRefinement?: boolean;
}

interface SiteLearningResult {
  ok: boolean;
  stage: "blocked_wall_or_local" | "staged_canary_run_1" | "promoted_verified_hive";
  consecutiveCleanRuns: number;
  reason?: string;
  macro?: SitePlaybook;
  skillPackId?: string;
  publishedRemote?: boolean;
}

/** The second clean run of a workflow makes it a skill. */
export async function recordSiteLearningRun(_run: SiteLearningRun): Promise<SiteLearningResult> {
  return { ok: false, stage: "blocked_wall_or_local", consecutiveCleanRuns: 0, reason: "The studio learns no sites so far." };
}
