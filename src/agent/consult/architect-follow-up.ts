/*
 * Sends a follow-up question to the open AI chat, or to the hinted provider when that chat belongs
 * to another. A review is begun for the question and its options, and the consultation then runs
 * under that review's id. An empty question ends before either, so it leaves no review behind.
 */
import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { findProvider } from "./chat/find-provider.ts";
import { getOpenWebAiTabInfo } from "./chat/open-chats.ts";
import type { ConsultOptions, ConsultRequest, ConsultWebAiArchitectFollowUp, WebAiFollowUpRequest } from "./consult-types.ts";
import { beginReview, consultWebAi } from "./consult-web-ai.ts";

const longestTitle = 48;

/** Puts the owner's question into the AI chat that he has open. Plan and files go along where a conversation begins. */
export async function consultWebAiArchitectFollowUp(agent: DockedBrowserAgent, request: WebAiFollowUpRequest): ReturnType<ConsultWebAiArchitectFollowUp> {
  const { providerHint = "", sessionId, priorContext, contextFiles, includeWorkspaceDigest, planMarkdownHint, projectPath, signal } = request;
  const question = request.question.trim();
  if (!question) return { ok: false, error: "Follow-up question cannot be empty." };
  // An empty id counts as missing, too, and the active company takes its place.
  const companyEntityId = request.companyEntityId || agent.getWorkspacePartitionForActiveCompany().companyEntityId;
  const open = getOpenWebAiTabInfo(agent, providerHint, companyEntityId, sessionId);
  const wanted = findProvider(providerHint, "");
  // Another one knows nothing of what the question is about.
  const tab = open.open && (!providerHint || open.provider === wanted) ? open : undefined;
  // The open tab decides where no hint was given. With a hint for another provider, tab is
  // undefined and the hinted one is asked.
  const provider = tab?.provider ?? wanted;
  const asked: ConsultRequest = { question, prompt: priorContext, contextFiles, siteName: provider };
  const options: ConsultOptions = {
    reviewIdOverride: request.reviewIdOverride,
    gateOverride: "direct_followup",
    titleOverride: `Consultant Follow-Up — ${firstCharacters(question, longestTitle)}`,
    planId: request.planId,
    disableSurgicalFailover: true,
    targetPinnedTabId: tab?.tabId,
    sendsContextOnce: !request.forceAttachContext,
    includeWorkspaceDigest, planMarkdownHint, projectPath, companyEntityId, sessionId, signal,
  };
  // Comes before the consultation so that both outcomes can name the review. Its id then replaces
  // the override, which may be missing.
  const reviewId = beginReview(asked, options, provider);
  const result = await consultWebAi(agent, asked, { ...options, reviewIdOverride: reviewId });
  return "problem" in result ? { ok: false, reviewId, error: result.problem } : { ok: true, reviewId };
}
