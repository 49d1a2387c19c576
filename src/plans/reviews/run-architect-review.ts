/*
 * Takes one review from the choice of a model to the finished record. Model and budget are settled
 * first, and a refusal there ends the run before a review is started. From then on one review id
 * ties together the streamed text, the completion and the result. A failed answer closes the
 * review without booking any spend; a good one is booked to the session and the telemetry before
 * the review is completed.
 */
import { checkSurgicalApiBudget, recordSurgicalApiSpend } from "#conversation/ledger/surgical-budget.ts";
import { askReviewer, type ReviewerAnswer } from "#models/clients/ask-reviewer.ts";
import { endCutShort } from "#models/clients/reply-ending.ts";
import { thinkingLevels, type ThinkingLevel } from "#models/clients/thinking-level.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { completeArchitectReview, startArchitectReview } from "./records/review-runs.ts";
import { appendArchitectReviewDelta } from "./records/review-streams.ts";
import type { ArchitectReviewCallResult, CheckpointMode, RunArchitectReviewOptions } from "./review-types.ts";
import { recordReviewTelemetry } from "./reviewer/review-telemetry.ts";
import { buildCheckpointReviewPrompt } from "./reviewer/reviewer-prompt.ts";
import { resolveReviewerTarget, type ReviewerTarget } from "./reviewer/reviewer-target.ts";
import { beginReviewWork } from "./running-work.ts";

const usualThinking: Record<CheckpointMode, ThinkingLevel> = {
  plan_audit: "medium",
  code_diff_audit: "medium",
  // The browser waits.
  stuck_dom_rescue: "low",
};
/**
 * Kept free in a local model's context when the prompt is measured; it isn't sent to the reviewer
 * as a limit.
 */
const tokensForAnswer = 2500;
/** Code has more tokens than prose. */
const charactersPerToken = 3;

/** Asks a reviewer's model about one piece of work; its answer streams into a review. Never rejects. */
export async function runArchitectReview(options: RunArchitectReviewOptions): Promise<ArchitectReviewCallResult> {
  const { mode, settings, sessionId, explicitlyApproved, isBrowserInteractiveOrManualCoop } = options;
  const target = resolveReviewerTarget(settings, options);
  // Everything but the hosted "gemini" counts as the owner's own here, the local model included.
  const budget = checkSurgicalApiBudget(sessionId, { isPersonalByok: target.provider !== "gemini", explicitlyApproved });
  if (!budget.allowed) return { ok: false, error: budget.reason ?? "" };

  const { provider, model } = target;
  const reviewId = startArchitectReview({
    isBrowserInteractiveOrManualCoop,
    provider,
    model,
    source: "api",
    gate: options.gateOverride ?? mode,
    reviewId: options.reviewIdOverride,
    sessionId,
    companyEntityId: options.companyEntityId,
    title: options.titleOverride,
    planId: options.planId,
    userQuestion: options.userQuestion,
  });
  // The override is a plain string; one that is no known level falls back to what is usual for the
  // mode.
  const thinkingLevel = thinkingLevels.find((level) => level === options.thinkingLevelOverride) ?? usualThinking[mode];
  const answer = await ask(options, target, thinkingLevel, reviewId);
  const { thoughts: thoughtText } = answer;
  const text = answer.ok && answer.isCutShort ? endCutShort(answer.text) : answer.text;
  if (!answer.ok) {
    const error = answer.isAborted ? "You stopped this review." : answer.error;
    // Whatever text and thoughts had arrived before the failure go into the review, uncut.
    completeArchitectReview(reviewId, { isBrowserInteractiveOrManualCoop, ok: false, fullText: text, thoughtText, errorText: error });
    return { ok: false, error, reviewId };
  }

  const { usage: { costUsd, durationMs, inputTokens, outputTokens }, cachedTokens, thoughtTokens: thoughtsTokens } = answer;
  // The reported output includes the thoughts: 1,200 tokens with 900 of thought leave 300 for the
  // answer. Counting both as they come would count the thoughts twice.
  const used = { costUsd, promptTokens: inputTokens, cachedTokens, thoughtsTokens, outputTokens: outputTokens - thoughtsTokens };
  // Booked before the review is completed, so the call counts even if the completion ends in an
  // error below.
  const { callCount: missionCallCount } = recordSurgicalApiSpend(sessionId, { mode, ...used });
  recordReviewTelemetry({
    lane: "surgical_api",
    mode,
    model,
    thinkingLevel,
    promptTokenCount: inputTokens,
    cachedContentTokenCount: cachedTokens,
    uncachedInputTokens: inputTokens - cachedTokens,
    thoughtsTokenCount: thoughtsTokens,
    candidatesTokenCount: used.outputTokens,
    costUsd,
  });
  const review = completeArchitectReview(reviewId, {
    isBrowserInteractiveOrManualCoop, ...used, ok: true, fullText: text, thoughtText, durationMs,
  });
  // Completing can still turn a good answer into an error, and the caller then has to hear of a
  // failure. If no review comes back, the answer counts as good.
  if (review?.status === "error") return { ok: false, error: review.errorText ?? "", reviewId };
  return { ok: true, text, provider, model, reviewId, costUsd, cachedTokens, missionCallCount };
}

async function ask(
  options: RunArchitectReviewOptions, target: ReviewerTarget, thinkingLevel: ThinkingLevel, reviewId: string,
): Promise<ReviewerAnswer> {
  const work = beginReviewWork(options.signal, { kind: "review", reviewId });
  const answer = await askReviewer({
    ...target,
    ...buildCheckpointReviewPrompt(options, roomOf(target)),
    thinkingLevel,
    signal: work.signal,
    onText: (delta) => appendArchitectReviewDelta(reviewId, delta),
    // The empty text keeps thoughts out of the answer that is streaming into the same review.
    onThought: (thoughtDelta) => appendArchitectReviewDelta(reviewId, "", { thoughtDelta }),
  });
  work.end();
  return answer;
}

/** Local servers leave out the beginning of what is too long, without a word. */
function roomOf({ provider, model }: ReviewerTarget): number | undefined {
  // Undefined lets the prompt builder's own default of 240,000 characters apply.
  if (provider !== "local") return undefined;
  // A context of 32,768 tokens gives (32,768 - 2,500) * 3 = 90,804 characters for the prompt.
  return (localModelHost.resolveOptimalLocalNumCtx(model) - tokensForAnswer) * charactersPerToken;
}
