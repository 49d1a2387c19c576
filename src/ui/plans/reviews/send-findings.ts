/*
 * Turns a finished review into a chat message that asks the agent to revise the plan. The review
 * leads to its plan, and the plan to the chat that gets the message; without a plan, the given
 * chat is used. The message has two parts that must stay apart: the instructions, which count as
 * the owner's words, and the findings, which are wrapped as foreign text. After sending, the chat
 * shows its newest message and the review's state moves on.
 */
import { firstCharacters } from "#common/text/first-characters.ts";
import { withAttachedContext } from "#conversation/reply/pill-block.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { findPlanForCritique } from "#plans/reviews/plan-critique.ts";
import { getReviewApplicationState, setReviewApplicationState } from "#plans/reviews/records/review-application.ts";
import { formatReviewerLabel } from "#plans/reviews/review-labels.ts";
import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { workOnPlan } from "#plans/store/plan-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { openChatOfPlan } from "#turn/sessions/open-chat-of-plan.ts";
import { showNewestMessage } from "../../chat/panel/message-to-show.ts";

/**
 * Enough when the critique is also saved on disk, because the prompt then names that file.
 */
const longestFindings = 3200;
/** Where no file holds the rest. */
const longestWithoutFile = 16_000;

/** Has the agent work a critique into its plan. */
export function sendFindings(review: ArchitectReviewRecord, critique: string, chatId: string): void {
  // Only an undefined company falls back to the one on screen; null is kept as it is.
  const { companyEntityId = companyOnScreen.getState() } = review;
  const plan = findPlanForCritique({ ...review, companyEntityId });
  const sessionId = plan ? openChatOfPlan(plan, chatId) : chatId;
  const label = formatReviewerLabel(review);
  // A critique that is empty after trimming yields an empty string, so the review's top bullets
  // step in as a list.
  const findings = firstCharacters(critique.trim(), review.savedFilePath ? longestFindings : longestWithoutFile) || review.topBullets.map((bullet) => `- ${bullet}`).join("\n");

  // This text is passed on below as the owner's words, so the findings mustn't be put into it. For
  // a plan at version 3 it announces version 4 as the result.
  const prompt = [
    `📌 Apply these Senior Architect Review findings (${label} • Verdict: ${review.verdict.toUpperCase()}) directly into the active blueprint:`,
    plan
      ? `Target Active Blueprint (planId="${plan.planId}", current v${plan.version} -> output updated v${plan.version + 1}).`
      : "Update the active blueprint in the Plans workspace into a clean new revision.",
    `IMPORTANT PLAN-REVISION INSTRUCTIONS: Update the active blueprint into a clean new revision incorporating every finding (use <vyra_plan${plan ? ` id="${plan.planId}"` : ""}># ...updated blueprint...</vyra_plan> or call patch_plan_artifact / upsert_plan_artifact). Do NOT inspect, click, or navigate any open browser tabs, and do NOT write application code until I review and approve the updated plan.`
      + (review.savedFilePath ? `\n(Full unedited Senior Architect critique is saved on disk at \`${review.savedFilePath}\`.)` : ""),
  ].join("\n\n");
  // What another model has written must not count as the owner's wish.
  const { wrappedText } = wrapUntrustedExternalData({ rawText: findings, sourceLabel: `review by ${label}`, sessionId });
  if (plan) workOnPlan(plan);
  // Not awaited, so the steps below run at once and don't depend on how the turn ends.
  void sendChatMessage(withAttachedContext(prompt, `[@review Findings]:\n${wrappedText}`), undefined, {
    sessionId,
    ownersWords: prompt,
    compactDisplayLabel: `📌 Work the findings of ${label} into ${plan ? `“${plan.title}”` : "a plan"}`,
  });
  showNewestMessage();
  // A review that has already left "unapplied" keeps its state when its findings are sent again.
  if (getReviewApplicationState(review) === "unapplied") setReviewApplicationState(review.reviewId, "in_plan");
}
