/*
 * Checks a request against two expected things at once: the dock it leads to, and how wide a
 * closed dock opens for that tab. Each row lists only the fields it is about, before and after.
 */
import { expect, test } from "vitest";
import type { RightDockOpenRequest } from "#platform/windows/dock-request.ts";
import { answerDockRequest, dockState, type DockState } from "./dock-state.ts";

// The width is optional because a null answer has none. The split rows expect force to keep a mode
// that is already on, such as "stacked", and to turn "off" into "side_by_side". The platform id 7
// is expected as the text "7".
test.each<[request: unknown, before: Partial<DockState>, after: Partial<DockState> | null, opensAs?: string]>([
  ["code", {}, { tab: "vyra_ide" }, "expanded"],
  [{ tab: "code", subTab: "diffs" }, {}, { tab: "vyra_ide", ideSubTab: "diffs" }, "expanded"],
  [{ tab: "vyra_ide", subTab: "other" }, { ideSubTab: "diffs" }, { ideSubTab: "diffs" }, "expanded"],
  [{ tab: "screen", preferSplitIfPlatformActive: true }, { tab: "platform" }, { tab: "platform", splitMode: "off" }, "expanded"],
  [{ tab: "screen", preferSplitIfPlatformActive: true }, { tab: "vault" }, { tab: "screen" }, "compact"],
  [{ tab: "platform", forceSplit: true }, { splitMode: "stacked" }, { splitMode: "stacked" }, "expanded"],
  [{ tab: "platform", forceSplit: true, splitMode: "off" }, {}, { splitMode: "side_by_side" }, "expanded"],
  [{ tab: "platform", splitMode: "off", platformId: 7 }, { splitMode: "stacked" }, { splitMode: "off", platformId: "7" }, "expanded"],
  [{ tab: "platform", splitMode: "side_by_side" }, {}, { splitMode: "off" }, "expanded"],
  [{ tab: "atlas", openFourPlans: true }, { fourPlansRequests: 1 }, { tab: "atlas", fourPlansRequests: 2 }, "expanded"],
  ["vault", {}, { tab: "vault" }, "compact"],
  ["nonsense", { tab: "log" }, { tab: "screen" }, "compact"],
  [null, { tab: "log" }, { tab: "screen" }, "compact"],
  ["face", {}, null],
  [{ tab: "screen", stageViewMode: "docked" }, {}, null],
])("%j", (request, before, after, opensAs) => {
  // Laid over a copy of the defaults, so rows stay independent of each other.
  const answer = answerDockRequest({ ...dockState.getState(), ...before }, request as RightDockOpenRequest);
  // A partial match, also inside dock: fields that a row doesn't name may have any value.
  if (after) expect(answer).toMatchObject({ dock: after, opensAs });
  else expect(answer).toBeNull();
});
