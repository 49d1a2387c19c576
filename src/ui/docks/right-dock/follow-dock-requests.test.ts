// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, test } from "vitest";
import type { RightDockTab } from "#platform/windows/dock-request.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { dockState } from "./dock-state.ts";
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
