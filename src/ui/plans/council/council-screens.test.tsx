// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { PlanArtifact, PlanSummary } from "#common/plans/plan-record.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { CouncilRun } from "#plans/council/council-types.ts";
import { askCouncilReviewerFollowUp } from "#plans/council/seats/reviewer-follow-up.ts";
import { councilPrefs } from "#plans/council/targets/council-prefs.ts";
import { completePlanArtifact } from "#plans/store/changes/owners-changes.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { findOpenPlan } from "#plans/store/plan-store.ts";
import { openWebAiTab } from "#platform/ports.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { loadSettings, secretsAreFetched, startSettings } from "#settings/settings-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { KitRoot } from "../../kit/KitRoot.tsx";
import { planStatusPill } from "../plan-status-pill.ts";
import { SubmitForReview } from "../workspace/SubmitForReview.tsx";
import { askFollowUp, pinnedNotesOf } from "./result/ask-follow-up.ts";
import { changeCouncilNotes, getCouncilNotes } from "./result/council-notes.ts";
import { readinessOf } from "./result/readiness.ts";
import { ReviewerChat } from "./result/ReviewerChat.tsx";
import { WorkInFindings } from "./result/WorkInFindings.tsx";
import { ReviewPlanButton } from "./ReviewPlanButton.tsx";
import { saveReviewerKey } from "./studio/save-reviewer-key.ts";

vi.mock("#plans/council/seats/reviewer-follow-up.ts", () => ({ askCouncilReviewerFollowUp: vi.fn() }));
vi.mock("#turn/send-chat-message.ts", () => ({ sendChatMessage: vi.fn() }));
// React looks for this flag before it accepts act() outside its own test tools; without it each
// update logs a warning.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let root: Root;
// Each test gets its own root in its own div, while the queries below search the whole document.
beforeEach(() => {
  // The port needs an implementation before a web reviewer can be used; this one reports that no
  // tab is open.
  openWebAiTab.fill(() => ({ open: false }));
  root = createRoot(document.body.appendChild(document.createElement("div")));
});
// Unmounting inside act() runs the effect cleanups before the next test starts, so no old button
// is left for a document-wide query to find.
afterEach(() => act(async () => root.unmount()));

/**
 * Shared by the pill tests: one step of three done gives the "(1/3)" in the labels, and each row
 * overrides only what it is about.
 */
const steps = { completedSteps: 1, totalSteps: 3, requiresApproval: false };
// The rows fix which field wins: "completed" beats a required approval, while "in_progress" gives
// way to it. With totalSteps at 0 there is no fraction to show, so the label changes its wording
// instead.
it.each<[Parameters<typeof planStatusPill>[0], string]>([
  [{ ...steps, status: "completed", requiresApproval: true }, "Completed (1/3)"],
  [{ ...steps, status: "in_progress", requiresApproval: true }, "Awaiting Approval"],
  [{ ...steps, status: "in_progress" }, "Executing (1/3)"],
  [{ ...steps, status: "approved" }, "Approved (1/3)"],
  [{ ...steps, status: "approved", neededNoApproval: true }, "Ready (1/3)"],
  [{ ...steps, status: "approved", totalSteps: 0 }, "Approved Blueprint"],
])("%o reads %s", (plan, label) => expect(planStatusPill(plan).label).toBe(label));

// Same plan as the third row above; only the second argument differs, and it turns "Executing"
// into "Begun".
it("says of a plan that nobody works on that it is begun", () => expect(planStatusPill({ ...steps, status: "in_progress" }, false).label).toBe("Begun (1/3)"));

// Neither verdict nor score decides alone: 85 is "done" in spite of CRITICAL, and APPROVED is
// "done" in spite of 30. For WARNINGS the border lies between 49 and 50. Scores outside the range
// are pulled back into it, so 104.6 shows as 100 and -3 as 0.
it.each<[CouncilRun["verdict"], number, ReturnType<typeof readinessOf>]>([
  ["CRITICAL", 85, { score: 85, tone: "done" }],
  ["APPROVED", 30, { score: 30, tone: "done" }],
  ["CRITICAL", 60, { score: 60, tone: "failed" }],
  ["WARNINGS", 49, { score: 49, tone: "failed" }],
  ["WARNINGS", 50, { score: 50, tone: "waiting" }],
  ["APPROVED", 104.6, { score: 100, tone: "done" }],
  ["WARNINGS", -3, { score: 0, tone: "failed" }],
])("%s with %d", (verdict, readinessScore, shown) => expect(readinessOf({ verdict, readinessScore })).toEqual(shown));

// Walks through one button's life: a first press without a reviewer opens the studio and sends
// nothing, a saved key brings a reviewer, and the second press sends the event.
it("asks for a reviewer where there is none, takes a key for one, and then reviews", async () => {
  const endSettings = startSettings();
  // Secrets arrive asynchronously, so the test waits for them before it reads or writes a key.
  await secretsAreFetched();
  // This plan is never saved in the store, so the markdown expected at the end has to come from
  // its title and bullets.
  const plan = { planId: "plan_1", companyEntityId: "tea_house", title: "Tea", topBullets: ["Boil water"] } as PlanSummary;
  const requested = vi.fn();
  const stopListening = onWindowEvent("daravor-run-plan-review-council", requested);
  // Matches the button's whole text. A missing button is passed over silently here, and the
  // expectation that follows is what fails.
  const press = (name: string) => act(async () => [...document.querySelectorAll("button")].find(({ textContent }) => textContent === name)?.click());
  await act(async () => root.render(<KitRoot><ReviewPlanButton plan={plan} /></KitRoot>));
  await press("Review Plan");
  expect(document.querySelector('[aria-label="Review Council Studio"]')).not.toBeNull();
  expect(requested).not.toHaveBeenCalled();

  // Begins with a web reviewer selected, so that the later check can show the selection being
  // replaced and not merely filled.
  await act(async () => void councilPrefs.update((prefs) => ({ ...prefs, selectedTargetIds: ["web_ai:gemini"] })));
  // Twelve characters are too few: the call answers with ok false, and the next line shows that
  // nothing was stored.
  expect(await saveReviewerKey("gemini_byok", "12-letters-1")).toMatchObject({ ok: false });
  expect(loadSettings().providers.gemini_byok.apiKey).toBe("");
  // The spaces at both ends are there to show that a key is trimmed before it is stored.
  await act(async () => void (await saveReviewerKey("gemini_byok", " a-key-that-is-long-enough ")));
  expect(loadSettings().providers.gemini_byok.apiKey).toBe("a-key-that-is-long-enough");
  // Saving the key also selects that provider's reviewer, and the web one is gone from the list.
  expect(councilPrefs.getState().selectedTargetIds).toEqual(["byok:gemini-3.8-flash"]);

  await press("Review Plan");
  expect(requested).toHaveBeenCalledWith(expect.objectContaining({
    planSlug: "plan_1", planMarkdown: "# Tea\n\n- Boil water", targets: [expect.objectContaining({ id: "byok:gemini-3.8-flash" })],
  }));
  stopListening();
  endSettings();
});

// Two plans share one chat, and the newer one is saved last. The findings belong to the older one,
// so the work must go there and make it the open plan again.
it("works findings into the plan that was reviewed, whichever the owner has turned to since", async () => {
  // expect.fail throws, so a refused save stops the test with its reason and the helper's type
  // narrows to the summary alone.
  const save = async (title: string) => {
    const saved = await upsertPlanArtifact({ sessionId: "chat", createNewSeparatePlan: true, markdown: `# ${title}\n\n- [ ] Begin\n` });
    return saved.ok ? saved.summary : expect.fail(saved.reason);
  };
  // The array literal awaits from left to right, so "Newer" is saved second; only the first
  // summary is taken out.
  const [{ planId, companyEntityId }] = [await save("Reviewed"), await save("Newer")];
  // Completing the reviewed plan as well makes the case harder: it must be reopened, not just
  // picked.
  await completePlanArtifact({ planId });
  // Only the fields this test relies on are filled in, hence the cast through unknown.
  const run = { status: "done", planSlug: planId, companyEntityId, findings: [{ id: "a" }], legResults: [{}] } as unknown as CouncilRun;
  const message = { id: "msg", role: "assistant" as const, content: "", timestamp: 0, planReviewCouncil: run };
  chatStore.updateSessions(() => [{ id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [message], provider: "", model: "" }]);
  await act(async () => root.render(<KitRoot><WorkInFindings place={{ sessionId: "chat", messageId: "msg" }} run={run} /></KitRoot>));
  await act(async () => document.querySelector<HTMLElement>("button")?.click());
  // Sending goes on after the click handler has returned, so the expectation is polled until the
  // call is there.
  await vi.waitFor(() => expect(sendChatMessage).toHaveBeenCalledWith(expect.stringContaining(planId), undefined, expect.anything()));
  // The last word of the test: the open plan is now the reviewed one, although "Newer" was saved
  // after it.
  expect(findOpenPlan(companyEntityId)?.planId).toBe(planId);
});

it("has several judge a plan beside which no chat stands", async () => {
  // No act() is needed here, because nothing is mounted yet that could react to the change.
  councilPrefs.update((prefs) => ({ ...prefs, selectedTargetIds: ["web_ai:gemini"] }));
  const plan = { planId: "plan_2", companyEntityId: "tea_house", title: "Cups", topBullets: [], revisions: [] } as unknown as PlanArtifact;
  const requested = vi.fn();
  const stopListening = onWindowEvent("daravor-run-plan-review-council", requested);
  await act(async () => root.render(<KitRoot><SubmitForReview plan={plan} /></KitRoot>));
  await act(async () => document.querySelector<HTMLElement>('[aria-label="Choose the reviewer"]')?.click());
  await act(async () => [...document.querySelectorAll("button")].find(({ textContent }) => textContent === "Review Plan")?.click());
  await vi.waitFor(() => expect(requested).toHaveBeenCalledWith(expect.objectContaining({ planSlug: "plan_2" })));
  // Once the request is out, the dialog in which the reviewer was chosen must be gone.
  expect(document.querySelector('[role="dialog"]')).toBeNull();
  stopListening();
});

// Asks in three rounds, which end in a reported failure, a thrown error and an answer, and then
// checks what was kept, what was sent along and what can be retried.
it("keeps questions and answers with the run, and leaves failures out of what is said next", async () => {
  const place = { sessionId: "chat", messageId: "msg" };
  const message = { id: "msg", role: "assistant" as const, content: "", timestamp: 0 };
  chatStore.updateSessions(() => [{ id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [message], provider: "", model: "" }]);
  const run = { findings: [{ id: "a" }, { id: "b" }] } as CouncilRun;
  // With "b" rejected, "a" is the only id that may be sent along as checked further down.
  changeCouncilNotes(place, () => ({ rejectedFindingIds: ["b"] }));
  const from = { reviewerLabel: "Claude", modelId: "claude", durationMs: 5 };
  // One outcome is queued for each round. If the second question of a round got through as well,
  // it would use up the next outcome and the expected texts would shift.
  vi.mocked(askCouncilReviewerFollowUp)
    .mockResolvedValueOnce({ ...from, ok: false, answerMarkdown: "", error: "No key" })
    .mockRejectedValueOnce(new Error("Broken"))
    .mockResolvedValueOnce({ ...from, ok: true, answerMarkdown: "Because." });

  // A second question waits for the first one's answer, whatever the screen shows.
  for (let turn = 0; turn < 3; turn++) await Promise.all([askFollowUp(place, run, "Why?", {}), askFollowUp(place, run, "And?", {})]);

  // Three rounds leave six entries, a question and an answer each; "And?" is in none of them
  // because it came while "Why?" was running.
  const { followUps } = getCouncilNotes(place);
  expect(followUps.map(({ content }) => content)).toEqual([
    "Why?", "Could not reach **Claude**: No key", "Why?", "Reviewer follow-up failed: Broken", "Why?", "Because.",
  ]);
  // The last call belongs to the third round. Its history holds the two earlier questions without
  // their failed answers, and the question being asked is passed separately.
  const { history, checkedFindingIds } = vi.mocked(askCouncilReviewerFollowUp).mock.lastCall?.[0] ?? {};
  expect(history?.map(({ content }) => content)).toEqual(["Why?", "Why?"]);
  expect(checkedFindingIds).toEqual(["a"]);
  // The studio may be closed before an answer comes.
  changeCouncilNotes(place, () => ({ followUps: [{ id: "q", role: "user", content: "Still there?", timestamp: 0 }] }));
  // A lone question at the end of the list counts as unanswered, so it gets a "Retry" button
  // although no leg of this run is done.
  await act(async () => root.render(<KitRoot><ReviewerChat place={place} run={{ ...run, legs: [] }} /></KitRoot>));
  await act(async () => [...document.querySelectorAll("button")].find(({ textContent }) => textContent === "Retry")?.click());
  expect(vi.mocked(askCouncilReviewerFollowUp).mock.lastCall?.[0].question).toBe("Still there?");
  // Uses the six entries read earlier, not the list replaced since. Index 5 is "Because.", and the
  // pinned note joins it with the question before it.
  expect(pinnedNotesOf(followUps.map((one, index) => ({ ...one, pinnedToHandoff: index === 5 })))).toEqual(["**Owner:** Why?\n\n**Claude:** Because."]);
});
