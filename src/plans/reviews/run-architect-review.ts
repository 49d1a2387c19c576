// Not built yet.
import type { AppSettings } from "#settings/app-settings.ts";

interface ArchitectReviewRequest {
  mode: "plan_audit" | "code_diff_audit" | "stuck_dom_rescue";
  settings: AppSettings;
  sessionId: string;
  goalSummary: string;
  /** What is to be reviewed. */
  dynamicPayload: string;
}

export type ArchitectReviewResult =
  | { ok: true; text: string; costUsd: number; cachedTokens: number; missionCallCount: number }
  | { ok: false; error: string };

/** Sends one checkpoint to the reviewer model. */
export async function runArchitectReview(_request: ArchitectReviewRequest): Promise<ArchitectReviewResult> {
  return { ok: false, error: "There is no reviewer yet." };
}
