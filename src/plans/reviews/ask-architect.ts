import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { longestAuditContext, readProjectContext } from "../project/context-files.ts";
import { findPlanProjectFolder } from "../project/plan-project-folder.ts";
import { fetchPlanArtifact } from "../store/fetch-plan.ts";
import { companyOnScreen } from "../store/plan-company.ts";
import { headOf } from "../store/plan-revision.ts";
import { findOpenPlan, loadPlansForCompany } from "../store/plan-store.ts";
import { describePlanUnderReview } from "./plan-audit.ts";
import { getArchitectReviewFullText } from "./records/review-reading.ts";
import { reviewsState } from "./records/review-state.ts";
import type { ArchitectReviewRecord } from "./review-types.ts";
import { askInWebChat } from "./reviewer/ask-in-web-chat.ts";
import { chosenReviewer } from "./reviewer/chosen-reviewer.ts";
import { verdictLine } from "./reviewer/reviewer-prompt.ts";
import { runArchitectReview } from "./run-architect-review.ts";

const contextFiles = ["package.json", "AGENTS.md", "ARCHITECTURE.md", "MASTER_PLAN.md", "TRUTH_PLAN.md", "prisma/schema.prisma"];
const longestPriorText = 24_000;

/** It says something that can be worked with. */
function isUsableReview({ status, verdict }: ArchitectReviewRecord): boolean {
  return status === "completed" && verdict !== "error";
}

/**
 * Asks the reviewer whom the owner has chosen, with the review that he is reading as what came before. The answer is a
 * review of its own, or takes the place of `reviewIdOverride`. Ends when it is there.
 */
export async function askArchitect(question: string, reviewIdOverride?: string): Promise<{ ok: boolean; reviewId?: string; error?: string }> {
  const settings = loadSettings();
  const { source, model, apiKey, baseUrl } = chosenReviewer(settings);
  const { reviews, activeReviewId } = reviewsState.getState();
  const selected = reviews.find(({ reviewId }) => reviewId === activeReviewId);
  const sessionId = selected?.sessionId || getCurrentChatSessionId();
  const companyEntityId = selected?.companyEntityId ?? companyOnScreen.getState();
  // One that he has opened from a chat may be of another company than the rest.
  const ofCompany = reviews.filter((review) => (review.companyEntityId ?? companyEntityId) === companyEntityId);
  const previous = selected && isUsableReview(selected) ? selected : ofCompany.find(isUsableReview);
  const planId = selected?.planId ?? previous?.planId;
  const plan = await findPlanAskedAbout(companyEntityId, sessionId, planId);
  const priorContext = [await priorContextOf(previous), planTextOf(plan)].filter(Boolean).join("\n\n");
  // A company may have several projects, and another one be on screen.
  const projectPath = findPlanProjectFolder(question, companyEntityId, plan ?? undefined) ?? "";
  if (source === "web_ai") {
    return askInWebChat(settings, {
      question, priorContext, contextFiles, projectPath, sessionId, companyEntityId, reviewIdOverride,
      providerHint: selected?.source === "web_ai" ? selected.provider : undefined,
      includeWorkspaceDigest: true,
    });
  }
  const { files, commits } = await readProjectContext(projectPath, contextFiles, question);
  return runArchitectReview({
    mode: "plan_audit",
    gateOverride: "direct_followup",
    settings,
    sessionId,
    companyEntityId,
    reviewIdOverride,
    titleOverride: `Consultant Follow-Up — ${firstCharacters(question, 48)}`,
    userQuestion: question,
    goalSummary: firstCharacters(question, 400),
    dynamicPayload: firstCharacters(commits + priorContext, longestAuditContext),
    question: `${verdictLine}\n\nUSER FOLLOW-UP QUESTION: ${question}`,
    referenceFiles: files,
    providerOverride: source,
    modelOverride: model,
    apiKeyOverride: apiKey,
    baseUrlOverride: baseUrl,
    thinkingLevelOverride: settings.planReviewThinkingLevel,
    explicitlyApproved: true,
  });
}

async function findPlanAskedAbout(companyEntityId: string, sessionId: string, reviewedPlanId: string | undefined): Promise<PlanArtifact | null> {
  await loadPlansForCompany(companyEntityId);
  const planId = reviewedPlanId ?? findOpenPlan(companyEntityId, sessionId)?.planId;
  return planId ? fetchPlanArtifact(planId, companyEntityId) : null;
}

/** The reviewer remembers nothing of the plan that he has judged, and "Is step 2 needed?" is about that. */
function planTextOf(plan: PlanArtifact | null): string {
  const head = headOf(plan);
  return plan && head ? scrubSensitiveText(describePlanUnderReview(plan, head)).scrubbedText : "";
}

async function priorContextOf(review: ArchitectReviewRecord | undefined): Promise<string> {
  const text = review && (await getArchitectReviewFullText(review.reviewId));
  if (!text) return "Direct Senior Architect consultation requested by user from Right Dock.";
  return `PREVIOUS ARCHITECT REVIEW (${review.title || "Recent Gate"}):\n${firstCharacters(text, longestPriorText)}`;
}
