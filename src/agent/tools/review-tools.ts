import { explainUnknownChat } from "#agent/consult/chat/find-provider.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { noteMissingFiles } from "#plans/project/context-files.ts";
import { runArchitectReview } from "#plans/reviews/run-architect-review.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { findActivePlanForSession } from "#plans/store/plan-prompt.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { readArchitectContextFiles } from "./architect-files.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** A second model's opinion on the plan at hand, or on what the action brings along. */
export const surgicalApiReview: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const question = actionText(action, "question").trim();
  if (!question) return `⚠️ ${action.tool} needs a "question" for the reviewer.`;
  const { sessionId } = task;
  const companyEntityId = companyOfProject(task.project);
  const plan = actionText(action, "prompt").trim() || (await planAtHand(sessionId, companyEntityId));
  const asked = filesIn(action);
  const referenceFiles = await readArchitectContextFiles(task, asked);
  signal.throwIfAborted();
  const review = await runArchitectReview({
    mode: "plan_audit",
    settings: loadSettings(),
    sessionId,
    companyEntityId,
    goalSummary: getMissionLedger(sessionId).goalSummary || question,
    dynamicPayload: plan || question,
    question,
    userQuestion: question,
    referenceFiles,
    explicitlyApproved: actionFlag(action, "explicitlyApproved"),
    signal,
  });
  if (!review.ok) return `❌ The review failed: ${review.error}`;
  const { text, provider, model, costUsd, missionCallCount } = review;
  logActivity(action.tool, `Had ${model} look at the plan ($${costUsd.toFixed(4)} • call ${missionCallCount}/3)`);
  const { wrappedText } = wrapUntrustedExternalData({ rawText: text, sourceLabel: `review by ${provider} ${model}`, sessionId });
  const missing = noteMissingFiles(asked, referenceFiles);
  return [`✅ ${model} has reviewed it; the owner finds the whole text under Reviews.`, missing, wrappedText].filter(Boolean).join("\n");
};

export const consultWebAi: ExtendedTool = async (action, { runConsultWebAi, signal, task }) => {
  const question = actionText(action, "question").trim();
  if (!question) return `⚠️ ${action.tool} needs a "question" for the AI chat.`;
  const siteName = actionText(action, "siteName").trim();
  const problem = explainUnknownChat(siteName);
  if (problem) return problem;
  signal.throwIfAborted();
  const request = { question, prompt: actionText(action, "prompt"), contextFiles: filesIn(action), siteName };
  // Where nothing goes along, there is nothing to judge.
  const isQuestion = !request.prompt.trim() && request.contextFiles.length === 0;
  return runConsultWebAi(request, { companyEntityId: companyOfProject(task.project), ...(isQuestion && { gateOverride: "question" }) });
};

/** Models write them as a text, too: "PLAN.md, src/a.ts". A comma may belong to a name. */
export function filesIn({ contextFiles }: AgentAction): string[] {
  const written = entriesIn(contextFiles).filter((path) => typeof path === "string").map((path) => path.split(","));
  return written.flatMap((parts) => (parts.every((part) => /\.\w+\s*$/.test(part)) ? parts : parts.join(","))).map((path) => path.trim()).filter((path) => path && !saysNothing(path));
}

export async function planAtHand(sessionId: string, companyEntityId: string): Promise<string> {
  const summary = findActivePlanForSession(sessionId, companyEntityId);
  const plan = summary && (await fetchPlanArtifact(summary.planId, companyEntityId));
  return headOf(plan)?.markdown ?? "";
}
