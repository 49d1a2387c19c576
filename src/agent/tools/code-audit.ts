import { firstCharacters } from "#common/text/first-characters.ts";
import { isOutsideAdvisorReviewRequest } from "#conversation/intent/request-cues.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { saveReviewFile } from "#plans/project/review-file.ts";
import { verdictStart } from "#plans/reviews/records/findings-in-prose.ts";
import { verdictIn } from "#plans/reviews/records/review-verdict.ts";
import { setArchitectReviewSavedFile } from "#plans/reviews/records/review-runs.ts";
import { chooseArchitectReviewLane } from "#plans/reviews/review-lane.ts";
import { runArchitectReview } from "#plans/reviews/run-architect-review.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { readArchitectContextFiles } from "./architect-files.ts";

const shortestDiff = 20;
const longestFindings = 4800;
const markdown = /\.md"?$/i;

/** The owner has asked for a review of this task, whatever others his chat has had: a finding that is mended gets a second one. */
const mostAsked = 3;
const audits = new WeakMap<TaskFacts, number>();
/** By project, the changes that a reviewer has seen: he isn't asked about the same ones twice. */
const lastAudited = new Map<string, string>();

export interface CodeAudit {
  /** What the model must put right; "" for nothing. */
  findings: string;
  /** For the owner, who has asked for the review: why there was none. */
  missed?: string;
}

const noFindings: CodeAudit = { findings: "" };

/** Has the changes of the task's project reviewed before the task ends, where the owner wants that. */
export async function auditCodeChanges(summary: string, context: ExtendedToolContext): Promise<CodeAudit> {
  const { getShellBridge, logActivity, signal, task } = context;
  const readDiff = getShellBridge()?.coderAuditGitDiff;
  const cwd = task.project?.path;
  const { sessionId } = task;
  const { goalSummary } = getMissionLedger(sessionId);
  const settings = loadSettings();
  const { seniorArchitectMode, strictLocalOnlyMode } = settings;
  if (!readDiff || !cwd || !isOutsideAdvisorReviewRequest(goalSummary)) return noFindings;
  if (chooseArchitectReviewLane({ seniorArchitectMode, strictLocalOnlyMode, checkpointMode: "code_diff_audit" }) !== "surgical_api") return noFindings;

  const changes = await readDiff({ cwd }).catch(() => null);
  if (!changes?.ok) return noFindings;
  const files = changes.filesTouched.filter((name) => !markdown.test(name));
  // Else what was written down of the last audit would be reason for the next one.
  const diff = changes.diffPreview.split(/^(?=diff --git )/m).filter((part) => !markdown.test(part.split("\n", 1)[0] ?? "")).join("").trim();
  const signature = JSON.stringify([files, diff]);
  if (files.length === 0 || diff.length <= shortestDiff || signature === lastAudited.get(cwd)) return noFindings;
  lastAudited.set(cwd, signature);

  const before = audits.get(task) ?? 0;
  audits.set(task, before + 1);
  const review = await runArchitectReview({
    mode: "code_diff_audit",
    explicitlyApproved: before < mostAsked,
    settings,
    sessionId,
    companyEntityId: companyOfProject(task.project),
    goalSummary: goalSummary || summary,
    dynamicPayload: `MODIFIED CODE FILES: ${files.join(", ")}\n\nGIT DIFF:\n${diff}`,
    referenceFiles: await readArchitectContextFiles(task),
    signal,
  });
  // He may save a key for the reviewer, and ask once more.
  if (!review.ok || !review.text) lastAudited.delete(cwd);
  signal.throwIfAborted();
  if (!review.ok || !review.text) return { findings: "", missed: `Nobody has reviewed the code: ${(!review.ok && review.error) || "the reviewer gave no answer."}` };
  const saved = { projectPath: cwd, relativePath: "docs/surgical_code_audit_latest.md", content: review.text };
  await getShellBridge()?.projectsWriteFile?.(saved).catch(() => {});
  const kept = await saveReviewFile(cwd, review.reviewId, review.text);
  if (kept.ok) setArchitectReviewSavedFile(review.reviewId, `${cwd}/${kept.path}`);
  const cost = `$${review.costUsd.toFixed(4)}`;
  const calls = `call ${review.missionCallCount}/3`;
  logActivity("finish_task", `Pre-Finish Surgical Code Audit (${cost} • cached:${review.cachedTokens} • ${calls})`);
  if (!review.text.split("\n").some(asksForFix)) return noFindings;
  const findings = [
    `[🔍 SURGICAL PRE-COMMIT CODE AUDIT CAUGHT REGRESSIONS (${cost} • ${calls} — FIX BEFORE FINISHING)]:`,
    firstCharacters(review.text, longestFindings),
    "Apply the fix locally, verify compiler/tests pass, and then call finish_task again.",
  ].join("\n\n");
  return { findings };
}

function asksForFix(line: string): boolean {
  const [start] = verdictStart.exec(line) ?? [];
  if (!start) return false;
  const verdict = line.slice(start.length);
  return /^needs[_ ]fix/i.test(verdict) || verdictIn(verdict) === "critical";
}
