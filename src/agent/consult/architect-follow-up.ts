import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { startArchitectReview } from "#plans/reviews/records/review-store.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { findProvider } from "./chat/find-provider.ts";
import { getOpenWebAiTabInfo } from "./chat/open-chats.ts";
import { consultWebAi } from "./consult-web-ai.ts";
import type { ConsultWebAiArchitectFollowUp, WebAiFollowUpRequest } from "./consult-types.ts";

const longestTitle = 48;

/** Puts the owner's question into the AI chat that he has open. Plan and files go along where a conversation begins. */
export async function consultWebAiArchitectFollowUp(agent: DockedBrowserAgent, request: WebAiFollowUpRequest): ReturnType<ConsultWebAiArchitectFollowUp> {
  const { providerHint = "", sessionId, priorContext, contextFiles, includeWorkspaceDigest, planMarkdownHint, signal } = request;
  const question = request.question.trim();
  if (!question) return { ok: false, error: "Follow-up question cannot be empty." };
  const companyEntityId = request.companyEntityId || agent.getWorkspacePartitionForActiveCompany().companyEntityId;
  const open = getOpenWebAiTabInfo(agent, providerHint, companyEntityId);
  const provider = open.open ? open.provider : findProvider(providerHint, "");
  const titleOverride = `Consultant Follow-Up — ${firstCharacters(question, longestTitle)}`;
  const reviewId = startArchitectReview({
    reviewId: request.reviewIdOverride,
    sessionId,
    companyEntityId,
    planId: request.planId,
    gate: "direct_followup",
    source: "web_ai",
    provider,
    model: `${provider.toUpperCase()} Web`,
    title: titleOverride,
    userQuestion: question,
    displayMode: loadSettings().architectReviewDisplayMode,
    isBrowserInteractiveOrManualCoop: true,
  });
  const result = await consultWebAi(
    agent,
    { question, prompt: priorContext, contextFiles, siteName: provider },
    {
      reviewIdOverride: reviewId, gateOverride: "direct_followup", titleOverride, userQuestion: question, disableSurgicalFailover: true,
      targetPinnedTabId: open.open ? open.tabId : undefined, sendsContextOnce: !request.forceAttachContext,
      includeWorkspaceDigest, planMarkdownHint, companyEntityId, sessionId, signal,
    },
  );
  return "problem" in result ? { ok: false, reviewId, error: result.problem } : { ok: true, reviewId };
}
