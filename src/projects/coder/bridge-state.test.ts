// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import {
  bridgePlan, enqueueFeatureIntoMasterPlanBacklog as enqueue, markBacklogMilestoneInProgress, putBackIntoBacklog, queueOfBot, recordBridgeMilestoneVerdict,
} from "./bridge-plan-state.ts";
import { recordQaBounceStrike, resetQaBounceStrikes } from "./qa-bounce-strikes.ts";

// The plan outlives a single test, so each one starts from an empty plan with the baton at idle.
beforeEach(() => bridgePlan.update(() => ({ masterPlan: [], truthPlan: {}, turnBatonHolder: "idle" })));

it("queues features behind the one that is worked on, and writes down which are verified", () => {
  // The id expected below holds the time of the call in base 36, so the clock must be fixed: the
  // first three come at 1_000_001 to 1_000_003, Tea at 1_000_004.
  vi.useFakeTimers({ now: 1_000_000 });
  const titles = () => bridgePlan.getState().masterPlan.map(({ title, status }) => `${title} ${status}`);
  for (const featureTitle of [" Cart ", "Search", "Login"]) {
    vi.advanceTimersByTime(1);
    enqueue({ featureTitle });
  }
  markBacklogMilestoneInProgress("search");
  vi.advanceTimersByTime(1);
  expect(enqueue({ featureTitle: "Tea", targetFiles: [], acceptanceCriteria: ["Sold"] })).toMatchObject({
    id: `ms_queued_${(1_000_004).toString(36)}`, targetFiles: ["src/App.tsx"], acceptanceCriteria: ["Sold"], attempts: 0,
  });
  // Tea lands right behind Search, which is in progress, and so ahead of Login, though Login was
  // queued earlier.
  expect(titles()).toEqual(["Cart queued_backlog", "Search in_progress", "Tea queued_backlog", "Login queued_backlog"]);
  // A rejection leaves the milestone in progress with its error, so the next verdict falls on
  // Search again.
  expect(recordBridgeMilestoneVerdict({ verified: false, summary: "Broken" })).toMatchObject({ title: "Search", lastError: "Broken", status: "in_progress" });
  const verified = recordBridgeMilestoneVerdict({ verified: true });
  expect(bridgePlan.getState()).toMatchObject({
    turnBatonHolder: "idle", truthPlan: { [verified?.id ?? ""]: { gitGreenTag: `vyra-green-${verified?.id}`, executedBy: "zerudoravoz-bridge" } },
  });
  // No milestone has this title and Search is verified by now, so the next verdict finds nothing
  // in progress.
  markBacklogMilestoneInProgress("A task of another kind");
  expect(recordBridgeMilestoneVerdict({ verified: true })).toBeNull();
  expect(bridgePlan.getState().turnBatonHolder).toBe("idle");
  vi.useRealTimers();
});

it("takes the verdict on one company's work for no other's", () => {
  // Both projects have a milestone of the same title in progress at once, so only the project id
  // can tell them apart.
  for (const projectId of ["tea", "oak"]) {
    enqueue({ featureTitle: "Cart", projectId });
    markBacklogMilestoneInProgress("Cart", projectId);
  }
  expect(recordBridgeMilestoneVerdict({ verified: true, projectId: "tea" })).toMatchObject({ projectId: "tea" });
  expect(bridgePlan.getState().masterPlan.map(({ projectId, status }) => `${projectId} ${status}`).toSorted()).toEqual(["oak in_progress", "tea verified"]);
});

it("hands the matter to the owner at the third strike", () => {
  const told = vi.fn();
  const end = onWindowEvent("supervisor:qa-bounce-strike", told);
  const strike = (failureSummary: string) =>
    recordQaBounceStrike({ scopeKey: " Shop::Cart ", failureSummary, consoleOrCompilerDetails: "TypeError:\n  x is undefined" });
  expect([strike("one"), strike("two")].map(({ escalatedToHuman }) => escalatedToHuman)).toEqual([false, false]);
  // The key comes out trimmed and in lower case, the line break in the details becomes a space,
  // and the empty summary gets the default words.
  expect(strike("").escalationReportMarkdown?.split("\n")).toEqual([
    "### 🛑 3-Strike Autonomous QA / Bridge Escalation (DIRECTOR)",
    "Paused automatic re-patching after **3/3** consecutive rejections on `shop::cart` to prevent an infinite bounce loop:",
    "- **Strike 1**: one — `TypeError: x is undefined`",
    "- **Strike 2**: two — `TypeError: x is undefined`",
    "- **Strike 3**: QA check failed — `TypeError: x is undefined`",
    "**Action Needed**: Review the root cause above and reply with your preferred direction (or take the project back in the dock's tab **Checkpoints**).",
  ]);
  for (const text of ["four", "five", "six"]) strike(text);
  // Seven strikes were counted and six are kept, so the first has dropped out while the numbers
  // run on.
  expect(strike("seven").failureHistory.map((failure) => failure.strike)).toEqual([2, 3, 4, 5, 6, 7]);
  // Strikes after the escalation send the event too: 2 + 1 + 3 + 1 = 7.
  expect(told).toHaveBeenCalledTimes(7);
  end();
  resetQaBounceStrikes("shop::cart");
  expect(strike("again")).toMatchObject({ consecutiveStrikes: 1 });
});

it("queues one company's features in their order, whatever another's program works on", () => {
  enqueue({ featureTitle: "Cart", projectId: "tea" });
  markBacklogMilestoneInProgress("Cart", "tea");
  // If the Cart of "tea" counted as the work in progress here, each feature would go right behind
  // it, and the order would be Cart, Login, Search.
  for (const featureTitle of ["Search", "Login"]) enqueue({ featureTitle, projectId: "yard" });
  expect(bridgePlan.getState().masterPlan.map(({ title }) => title)).toEqual(["Cart", "Search", "Login"]);
});

it("tells what waits in a bot's window for the company at hand", () => {
  for (const projectId of ["tea", "oak", undefined]) enqueue({ featureTitle: `Bills of ${projectId ?? "all"}`, botId: "clerk", projectId });
  const waiting = (projectId?: string) => queueOfBot(bridgePlan.getState(), { id: "clerk", name: "Clerk" }, projectId).map(({ title }) => title);
  // A feature without a project waits in every company's window; without a company at hand, only
  // such features show.
  expect([waiting("tea"), waiting()]).toEqual([["Bills of tea", "Bills of all"], ["Bills of all"]]);
  markBacklogMilestoneInProgress("Bills of tea", "tea");
  expect(waiting("tea")).toEqual(["Bills of all"]);
  putBackIntoBacklog("tea");
  // The milestone returns to its former place, ahead of the one for all.
  expect(waiting("tea")).toEqual(["Bills of tea", "Bills of all"]);
});

it("has one queue in all the owner's browsers", async () => {
  const key = "daravor_bridge_plan_state_v1";
  enqueue({ featureTitle: "Cart" });
  const ofFirst = localStorage.getItem(key) ?? "";
  // With the storage emptied and the modules reset, the import below acts as a second browser that
  // has not seen Cart.
  localStorage.clear();
  vi.resetModules();
  // Both modules are loaded after the reset, so that the news reaches the same fresh store that
  // the second plan uses.
  const [other, { takeOwnersNews }] = await Promise.all([import("./bridge-plan-state.ts"), import("#platform/storage/owners-store.ts")]);
  const titles = () => other.bridgePlan.getState().masterPlan.map(({ title }) => title);
  other.enqueueFeatureIntoMasterPlanBacklog({ featureTitle: "Search" });
  takeOwnersNews({ texts: { [key]: ofFirst } });
  expect(titles().toSorted()).toEqual(["Cart", "Search"]);
  // The first browser's text still lists Cart. Taking it once more must not bring back what was
  // removed here.
  other.removeFromBacklog(other.bridgePlan.getState().masterPlan.find(({ title }) => title === "Cart")?.id ?? "");
  takeOwnersNews({ texts: { [key]: ofFirst } });
  expect(titles()).toEqual(["Search"]);
});
