/*
 * Checks answerDockRequest with a table: each row has a request, the dock fields that matter
 * before it and those expected after. The function gets the dock as an argument and returns a new
 * one, so no row changes the shared dockState or depends on the row before it.
 */
import { expect, test } from "vitest";
import type { RightDockOpenRequest } from "#platform/windows/dock-request.ts";
import { answerDockRequest } from "./answer-dock-request.ts";
import { dockState, type DockState } from "./dock-state.ts";

// A split mode alone starts no split: "side_by_side" with isSplit false stays false, while
// forceSplit makes it true. "nonsense" and null are no tabs, so both end at "screen".
test.each<[request: unknown, before: Partial<DockState>, after: Partial<DockState> | null]>([
  ["code", {}, { tab: "vyra_ide" }],
  [{ tab: "code", subTab: "diffs" }, {}, { tab: "vyra_ide", ideSubTab: "diffs" }],
  [{ tab: "vyra_ide", subTab: "other" }, { ideSubTab: "diffs" }, { ideSubTab: "diffs" }],
  [{ tab: "screen", preferSplitIfPlatformActive: true }, { tab: "vault" }, { tab: "screen" }],
  ["platform", {}, { tab: "platform", isSplit: false }],
  [{ tab: "platform", platformId: "platform:cursor", forceSplit: true }, {}, { tab: "platform", platformId: "platform:cursor", isSplit: true }],
  [{ tab: "platform", splitMode: "side_by_side" }, { isSplit: false }, { isSplit: false }],
  [{ tab: "platform", splitMode: "off" }, { isSplit: true }, { isSplit: false }],
  [{ tab: "screen", preferSplitIfPlatformActive: true }, { tab: "platform" }, { tab: "platform", isSplit: false }],
  [{ tab: "screen", preferSplitIfPlatformActive: true, forceSplit: true }, { tab: "platform" }, { tab: "platform", isSplit: true }],
  [{ tab: "reviews", preferSplitIfPlatformActive: true }, { tab: "platform" }, { tab: "reviews" }],
  [{ tab: "atlas", openFourPlans: true }, { fourPlansRequests: 1 }, { tab: "atlas", fourPlansRequests: 2 }],
  ["vault", {}, { tab: "vault" }],
  ["nonsense", { tab: "log" }, { tab: "screen" }],
  [null, { tab: "log" }, { tab: "screen" }],
  ["face", {}, null],
  [{ tab: "screen", stageViewMode: "docked" }, {}, null],
])("%j", (request, before, after) => {
  // The defaults fill in what a row leaves out. The cast lets malformed requests through, which
  // the type would refuse.
  const answer = answerDockRequest({ ...dockState.getState(), ...before }, request as RightDockOpenRequest);
  if (after) expect(answer).toMatchObject(after);
  else expect(answer).toBeNull();
});
