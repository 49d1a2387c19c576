/*
 * Has a model answer over the API when the chat page can't, and shapes its text like a chat's
 * answer. The review runs under the consultation's own id; its text is saved, a kept file is noted
 * in the review, and the activity log gets a line. The result names the model as provider and
 * carries a note on who really answered.
 */
import { firstCharacters } from "#common/text/first-characters.ts";
import { setArchitectReviewSavedFile } from "#plans/reviews/records/review-runs.ts";
import { runArchitectReview } from "#plans/reviews/run-architect-review.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { webAiProviders } from "#settings/web-ai-providers.ts";
import { apiScheme } from "./consult-answer.ts";
import { saveAnswer, showStatus, type ConsultAnswer, type Consultation } from "./consultation.ts";

/** The reviewer's model answers in place of a page that can't. Null when it fails as well. */
export async function failOverToArchitectApi(consultation: Consultation, reason: string): Promise<ConsultAnswer | null> {
  const { agent, request, options, files, reviewId, signal } = consultation;
  showStatus(agent, `⚡ Web-AI (${reason}) -> failing over to headless Surgical API...`);
  // A question of mere blanks falls through to the prompt; with neither, this is an empty string.
  const question = request.question?.trim() || request.prompt?.trim() || "";
  // The conditional spread adds gate and title for a plain question only; otherwise it spreads
  // false, which adds nothing.
  const review = await runArchitectReview({
    mode: "plan_audit",
    ...(options.gateOverride === "question" && { gateOverride: "question", titleOverride: "Question to the reviewer" }),
    settings: loadSettings(),
    sessionId: options.sessionId ?? "",
    companyEntityId: options.companyEntityId,
    reviewIdOverride: reviewId,
    isBrowserInteractiveOrManualCoop: true,
    goalSummary: firstCharacters(question, 600),
    dynamicPayload: request.prompt?.trim() || question,
    question,
    referenceFiles: files,
    signal,
  });
  // An abort throws here, before anything is saved, rather than passing for a failed review, which
  // gives null.
  signal.throwIfAborted();
  if (!review.ok || !review.text.trim()) return null;

  const { provider, model, text, missionCallCount } = review;
  const { savedFilePath, keptFilePath } = await saveAnswer(consultation, text);
  if (keptFilePath) setArchitectReviewSavedFile(review.reviewId, keptFilePath);
  const answerer = `${provider}/${model}`;
  const url = apiScheme + answerer;
  // Four decimals: 0.01234 becomes $0.0123.
  const cost = `$${review.costUsd.toFixed(4)}`;
  const calls = `call ${missionCallCount}/3`;
  agent.logActivity("consult_web_ai", `Web-AI failover (${reason}) -> Surgical API ${answerer} (${cost}, cached:${review.cachedTokens}, ${calls})`, { url });
  const apiNote = [
    `[⚡ AUTO-FAILOVER TO SURGICAL API (${reason} • ${answerer} • ${cost} • ${calls})]`,
    `${webAiProviders[consultation.provider].name} has not answered. What follows is the answer of ${answerer}: say so when you tell the owner of it.`,
  ].join("\n");
  return { provider: answerer, url, markdown: text, savedFilePath, keptFilePath, isPartial: false, elapsedMs: 0, apiNote };
}
