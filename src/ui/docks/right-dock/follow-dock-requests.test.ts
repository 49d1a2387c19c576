// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, test } from "vitest";
import { getPlansWorkspaceSnapshot } from "#plans/store/plan-store.ts";
import type { RightDockTab } from "#platform/windows/dock-request.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { dockState, setBrowserShare } from "./dock-state.ts";
import { followDockRequests } from "./follow-dock-requests.ts";

test("a closed dock opens as wide as the tab wants, an open one stays as it is", () => {
  const stop = followDockRequests();
  const ask = (tab: RightDockTab) => {
    sendWindowEvent("daravor-open-right-dock", tab);
    return [dockState.getState().tab, frameLayout.getState().dockMode];
  };
  expect(ask("settings")).toEqual(["settings", "expanded"]);
  expect(ask("vault")).toEqual(["vault", "expanded"]);
  frameLayout.closeDock();
  expect(ask("vault")).toEqual(["vault", "compact"]);
  stop();
});

test.each(["plans", "atlas"] as const)("a plan that is asked for with the tab %s is chosen", (tab) => {
  const stop = followDockRequests();
  sendWindowEvent("daravor-open-right-dock", { tab, planId: tab, version: 2 });
  expect(getPlansWorkspaceSnapshot().selectedVersionByPlanId).toMatchObject({ [tab]: 2 });
  stop();
});

test("beside a coding program the browser keeps the share that the owner gives it, and leaves the other some room", () => {
  const shares = [0.45678, 2, -1].map((share) => {
    setBrowserShare(share);
    return [dockState.getState().browserShare, localStorage.getItem("daravor_ide_browser_split_ratio_v1")];
  });
  expect(shares).toEqual([[0.457, "0.457"], [0.78, "0.78"], [0.25, "0.25"]]);
});
