// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage, ChatSession } from "#conversation/session/chat-types.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { companyOnScreen } from "../../store/plan-company.ts";
import { buildOpenFindingsBlock } from "./open-findings.ts";
import { markInPlanReviewsAppliedLive, setReviewApplicationState } from "./review-application.ts";
import { resolveReviewDisplayPolicy, type ReviewMoment } from "./review-display.ts";
import { deleteReview, focusArchitectReview, getArchitectReviewFullText, removeArchitectReviews } from "./review-reading.ts";
import { completeArchitectReview, startArchitectReview, startReviews } from "./review-runs.ts";
import { reviewsState } from "./review-state.ts";
import { appendArchitectReviewDelta } from "./review-streams.ts";

const message = (id: string, role: ChatMessage["role"]): ChatMessage => ({ id, role, content: id, timestamp: 0 });
const cards = () => chatStore.getState().sessions[0]?.messages?.flatMap(({ architectReviews = [] }) => architectReviews);
const opened = vi.fn();
const begin = (changes: Partial<Parameters<typeof startArchitectReview>[0]> = {}) =>
  startArchitectReview({ gate: "plan_audit", source: "api", provider: "claude", model: "sonnet", sessionId: "chat", ...changes });

let stops: (() => void)[] = [];
async function reopen() {
  vi.resetModules();
  const { startReviews: start } = await import("./review-runs.ts");
  stops.push(start());
  return { ...(await import("./review-state.ts")), ...(await import("./review-reading.ts")) };
}

beforeEach(() => {
  localStorage.clear();
  chatStore.updateSessions(() => [
    { id: "chat", updatedAt: 1, messages: [message("old", "assistant"), message("new", "assistant"), message("asks", "user")] } as ChatSession,
  ]);
  stops = [startReviews(), onWindowEvent("daravor-open-right-dock", opened)];
});
afterEach(() => {
  stops.forEach((stop) => stop());
  removeArchitectReviews(reviewsState.getState().reviews.map(({ reviewId }) => reviewId));
  vi.clearAllMocks();
});

it("tells the agent what a reviewer has found, until that is in the plan", () => {
  const reviewId = begin();
  appendArchitectReviewDelta(reviewId, "VERDICT: WARNINGS\n- Lock the row", { coalesceMs: 0 });
  expect(buildOpenFindingsBlock("chat", "Work that in")).toBe("");
  completeArchitectReview(reviewId, { ok: true });
  expect(buildOpenFindingsBlock("chat", "Work that in")).toContain("- Lock the row");
  expect(buildOpenFindingsBlock("other chat", "Work the review in")).toBe("");
  setReviewApplicationState(reviewId, "in_plan");
  expect(buildOpenFindingsBlock("chat", "Work that in")).toBe("");
});

it("a review streams in, ends, and is there with all its words after a restart", async () => {
  const question = `Is it safe? ${"Really? ".repeat(40)}`.trim();
  const reviewId = begin({ userQuestion: question });
  expect(opened).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ tab: "reviews", reviewId }));
  expect(cards()).toMatchObject([{ reviewId, status: "streaming" }]);

  appendArchitectReviewDelta(reviewId, "VERDICT: WARNINGS\n");
  appendArchitectReviewDelta(reviewId, `- Lock the row ${"now ".repeat(50)}`, { thoughtDelta: "Hm." });
  expect(reviewsState.getState().streamingTextById).toEqual({ [reviewId]: "" });
  await vi.waitUntil(() => reviewsState.getState().streamingTextById[reviewId]?.includes("Lock"));
  expect(reviewsState.getState().streamingThoughtById[reviewId]).toBe("Hm.");

  const review = completeArchitectReview(reviewId, { ok: true, costUsd: 0.01234567 });
  expect(review).toMatchObject({ status: "completed", verdict: "warnings", costUsd: 0.012346, provider: "claude" });
  expect(review?.topBullets[0]).toMatch(/^Lock the row .{114}\.\.\.$/);
  expect(cards()).toEqual([review]);
  appendArchitectReviewDelta(reviewId, "too late", { coalesceMs: 0 });
  expect(reviewsState.getState().streamingTextById).toEqual({});

  const next = await reopen();
  expect(next.reviewsState.getState().reviews).toEqual([review]);
  expect(await next.getArchitectReviewFullText(reviewId)).toMatch(/^VERDICT: WARNINGS\n- Lock the row (now ){49}now$/);
  next.focusArchitectReview(reviewId);
  await vi.waitUntil(() => next.reviewsState.getState().questionById[reviewId] === question);
});

it("a card opens its own review in a browser that has only others", async () => {
  const reviewId = begin();
  const review = completeArchitectReview(reviewId, { ok: true, fullText: "VERDICT: WARNINGS\n- Lock the row" });
  localStorage.clear();
  const other = await reopen();
  if (review) other.openReviewOfCard(review);
  expect(opened).toHaveBeenLastCalledWith({ tab: "reviews", reviewId });
  expect(other.findReview(reviewId)).toEqual(review);
});

it("a review keeps no secret, whoever has written it down", async () => {
  const secret = "sk-ant-api03-0123456789abcdef0123";
  const reviewId = begin({ userQuestion: `${"Is it safe? ".repeat(9)}${secret}` });
  completeArchitectReview(reviewId, { ok: false, fullText: `Not ${secret}`, errorText: `Incorrect API key: ${secret}` });
  expect(await getArchitectReviewFullText(reviewId)).toMatch(/^Not \[REDACTED/);
  expect(JSON.stringify([cards(), { ...localStorage }])).not.toContain("sk-ant");
});

it("a review whose window is gone ends when the next one opens, those of open windows go on", async () => {
  const held = new Set<string>();
  vi.stubGlobal("navigator", { locks: {
    request: async (name: string, ...[options, call = options]: ((lock: object | null) => unknown)[]) =>
      call?.(call === options ? (held.add(name), {}) : held.has(name) ? null : {}),
  } });
  const userQuestion = "Is it safe? ".repeat(20).trim();
  const [lost, running] = [begin({ userQuestion }), begin()];
  held.delete(`daravor_review_${lost}`);
  const next = await reopen();
  await vi.waitUntil(() => next.reviewsState.getState().errorTextById[lost]);
  const { reviews, unreadCount, questionById } = next.reviewsState.getState();
  expect(questionById[lost]).toBe(userQuestion);
  expect(reviews.find(({ reviewId }) => reviewId === lost)).toMatchObject({ status: "error", errorText: expect.stringContaining("Ask again") });
  expect(reviews.find(({ reviewId }) => reviewId === running)?.status).toBe("streaming");
  expect(unreadCount).toBe(0);
  vi.unstubAllGlobals();
});

it("an answer without a word is an error, and asking again clears it in its place", () => {
  const reviewId = begin({ title: "Plan v2", userQuestion: "Why?" });
  const other = begin();
  expect(completeArchitectReview(reviewId, { ok: true, fullText: "<think>Hm.</think> " })).toMatchObject({
    status: "error", verdict: "error", topBullets: ["Reviewer returned an empty response. Click Retry Follow-Up."],
  });
  begin({ reviewId });
  const { activeReviewId, reviews, errorTextById } = reviewsState.getState();
  expect(activeReviewId).toBe(other);
  expect(errorTextById).toEqual({});
  expect(reviews.find((review) => review.reviewId === reviewId)).toMatchObject({ status: "streaming", title: "Plan v2", userQuestion: "Why?" });
  expect(cards()).toHaveLength(2);
  expect(completeArchitectReview("unknown", { ok: true, fullText: "Hi" })).toBeNull();
});

it("what was taken over into a plan is live with the code, as are audits that found nothing", () => {
  const finished = (changes: Parameters<typeof begin>[0], fullText: string) => {
    const reviewId = begin(changes);
    completeArchitectReview(reviewId, { ok: true, fullText });
    return reviewId;
  };
  const inPlan = finished({}, "VERDICT: WARNINGS");
  const elsewhere = finished({ companyEntityId: "other_company" }, "VERDICT: APPROVED");
  const clean = finished({ gate: "code_diff_audit" }, "VERDICT: APPROVED");
  finished({ gate: "direct_followup" }, "VERDICT: APPROVED");
  setReviewApplicationState(inPlan, "in_plan", { appliedPlanVersion: 3 });
  const ofOtherPlan = finished({ planId: "kitchen" }, "VERDICT: WARNINGS");
  setReviewApplicationState(ofOtherPlan, "in_plan");
  expect(markInPlanReviewsAppliedLive({ sessionId: "another" })).toBe(0);
  expect(markInPlanReviewsAppliedLive({ planId: "garden", includeApprovedAudits: true })).toBe(2);
  const states = Object.fromEntries(cards()?.map(({ reviewId, applicationState }) => [reviewId, applicationState]) ?? []);
  expect(states).toEqual({ [inPlan]: "applied_live", [clean]: "applied_live", [elsewhere]: undefined, [ofOtherPlan]: "in_plan" });
  expect(reviewsState.getState().reviews.find(({ reviewId }) => reviewId === inPlan)?.appliedPlanVersion).toBe(3);
  expect(markInPlanReviewsAppliedLive({ companyEntityId: "", includeApprovedAudits: true })).toBe(2);
});

it("shows the company on screen its own reviews, and another's only where the owner opens it", () => {
  const [own, foreign] = [begin({ companyEntityId: companyOnScreen.getState() }), begin({ companyEntityId: "other_company" })];
  const shown = () => new Set(reviewsState.getState().reviews.map(({ reviewId }) => reviewId));
  completeArchitectReview(foreign, { ok: true, fullText: "Fine" });
  focusArchitectReview(own);
  expect([shown(), reviewsState.getState().unreadCount]).toEqual([new Set([own]), 0]);
  focusArchitectReview(foreign);
  expect([shown(), reviewsState.getState().unreadCount]).toEqual([new Set([own, foreign]), 1]);
  removeArchitectReviews([foreign]);
  expect(reviewsState.getState()).toMatchObject({ activeReviewId: own, reviews: [{ reviewId: own }] });
  expect(cards()).toHaveLength(1);
});

it("brings a deleted review back with its words, and to its place in the chat", async () => {
  const reviewId = begin({ userQuestion: "Is it safe?" });
  completeArchitectReview(reviewId, { ok: true, fullText: "Fine" });
  const before = cards();
  const bringBack = await deleteReview(reviewId);
  expect([reviewsState.getState().reviews, cards()]).toEqual([[], []]);
  bringBack();
  expect(cards()).toEqual(before);
  expect(await getArchitectReviewFullText(reviewId)).toBe("Fine");
});

describe("how a review shows itself:", () => {
  it.each<[Partial<ReviewMoment>, start: string, end: string]>([
    [{}, "card dock", "card dock"],
    [{ displayMode: "dock" }, "dock", "dock"],
    [{ displayMode: "inline" }, "card", "card badge"],
    [{ displayMode: "auto_on_warning", verdict: "approved" }, "card", "card badge"],
    [{ displayMode: "auto_on_warning", verdict: "critical" }, "card", "card dock"],
    [{ isBrowserInteractiveOrManualCoop: true }, "card", "card badge"],
    [{ isBrowserInteractiveOrManualCoop: true, displayMode: "dock" }, "", "badge"],
    [{ gate: "stuck_dom_rescue" }, "", "badge"],
    [{ gate: "direct_followup" }, "", ""],
  ])("%o: %s, then %s", (moment, start, end) => {
    const ways = (phase: ReviewMoment["phase"]) => {
      const policy = resolveReviewDisplayPolicy({ gate: "plan_audit", verdict: "warnings", ...moment, phase });
      return [policy.attachInlineChatCard && "card", policy.autoOpenRightDock && "dock", policy.incrementUnreadBadge && "badge"]
        .filter(Boolean).join(" ");
    };
    expect([ways("start"), ways("complete")]).toEqual([start, end]);
  });
});
