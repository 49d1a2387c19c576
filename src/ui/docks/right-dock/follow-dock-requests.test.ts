// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, test, vi } from "vitest";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { getPlansWorkspaceSnapshot, plansState } from "#plans/store/plan-store.ts";
import type { RightDockTab } from "#platform/windows/dock-request.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { dockState, setBrowserShare } from "./dock-state.ts";
import { followDockRequests } from "./follow-dock-requests.ts";

// With null for every file, a path outside the project ends in a toast instead of a download.
vi.mock("#platform/fetch-local-file.ts", () => ({ fetchLocalFile: async () => null }));

// "vault" wants "compact", yet keeps the "expanded" that "settings" opened, since only a closed
// dock takes its width from the tab.
test("a closed dock opens as wide as the tab wants, an open one stays as it is", () => {
  const stop = followDockRequests();
  const ask = (tab: RightDockTab) => {
    // The state is read right after this, so the listeners must have run by the time it returns.
    sendWindowEvent("daravor-open-right-dock", tab);
    return [dockState.getState().tab, frameLayout.getState().dockMode];
  };
  expect(ask("settings")).toEqual(["settings", "expanded"]);
  expect(ask("vault")).toEqual(["vault", "expanded"]);
  frameLayout.closeDock();
  expect(ask("vault")).toEqual(["vault", "compact"]);
  stop();
});

// "/work/tea-shop/menu.md" starts with "/work/tea" but not with "/work/tea/", so it counts as
// elsewhere and the tab stays "vault".
test.each([["/work/tea/menu.md", "vyra_ide"], ["/work/tea-shop/menu.md", "vault"]])("of the files %s, the workbench shows the project's own", async (path, tab) => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Tea", projectName: "Tea", projectPath: "/work/tea" });
  const stop = followDockRequests();
  sendWindowEvent("daravor-open-right-dock", "vault");
  sendWindowEvent("daravor-open-studio-file", { path });
  expect(dockState.getState().tab).toBe(tab);
  stop();
});

// The tab doubles as the plan's id, so the second row can't pass on what the first one selected.
test.each(["plans", "atlas"] as const)("a plan that is asked for with the tab %s is chosen", (tab) => {
  const stop = followDockRequests();
  sendWindowEvent("daravor-open-right-dock", { tab, planId: tab, version: 2 });
  expect(getPlansWorkspaceSnapshot().selectedVersionByPlanId).toMatchObject({ [tab]: 2 });
  stop();
});

test("the agent's plan waits with a dot while the owner writes in another tab, and his own opens at once", async () => {
  const stop = followDockRequests();
  sendWindowEvent("daravor-open-right-dock", "vault");
  // Focus inside #dock-content, with a panel other than the browser open, is what counts as the
  // owner being at work.
  document.body.innerHTML = '<div id="dock-content"><input></div>';
  document.querySelector("input")?.focus();
  const save = async (source: "agent" | "user_edit") => {
    await upsertPlanArtifact({ markdown: "# Opening a tea shop\n\n- [ ] Rent a room", source });
    return [dockState.getState().tab, plansState.getState().unreadCount];
  };
  expect(await save("agent")).toEqual(["vault", 1]);
  // The count falls back to 0 because followDockNews marks a tab's news as seen once that tab is
  // shown.
  expect(await save("user_edit")).toEqual(["plans", 0]);
  // Without the input nothing in the dock has the focus, so the agent's next plan may open. The
  // tab goes back to "vault" first, or "plans" would prove nothing.
  document.body.innerHTML = "";
  sendWindowEvent("daravor-open-right-dock", "vault");
  expect(await save("agent")).toEqual(["plans", 0]);
  stop();
});

test("beside a coding program the browser keeps the share that the owner gives it, and leaves the other some room", () => {
  // Rounded to thousandths, then bounded: 0.45678 becomes 0.457, 2 becomes 0.78 and -1 becomes
  // 0.25. The stored text must agree with the state.
  const shares = [0.45678, 2, -1].map((share) => {
    setBrowserShare(share);
    return [dockState.getState().browserShare, localStorage.getItem("daravor_ide_browser_split_ratio_v1")];
  });
  expect(shares).toEqual([[0.457, "0.457"], [0.78, "0.78"], [0.25, "0.25"]]);
});
