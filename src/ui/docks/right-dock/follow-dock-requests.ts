import type { AgentStateSnapshot } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { fileName } from "#common/text/file-name.ts";
import { focusArchitectReview } from "#plans/reviews/records/review-reading.ts";
import { selectPlan } from "#plans/store/plan-store.ts";
import { fetchLocalFile } from "#platform/fetch-local-file.ts";
import type { RightDockOpenRequest } from "#platform/windows/dock-request.ts";
import { onWindowEvent, sendWindowEvent } from "#platform/windows/window-events.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { downloadFile } from "../../kit/download-text.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { answerDockRequest } from "./answer-dock-request.ts";
import { followDockNews, noteBrowserNews } from "./dock-news.ts";
import { dockPanels } from "./dock-panels.ts";
import { dockState } from "./dock-state.ts";

/** Opens and turns the dock as the whole studio asks for it, and keeps it as the agent has it. Gives back what ends that. */
export function followDockRequests(): () => void {
  // A task may have begun before the dock was there, or the owner have opened that while it loaded.
  const { dockMode: wanted } = frameLayout.getState();
  if (wanted !== "closed" && dockedBrowserAgent.viewMode === "closed") void dockedBrowserAgent.setViewMode(wanted);
  else showView(dockedBrowserAgent.getState());
  const stops = [
    frameLayout.subscribe(({ dockMode }) => {
      // There the agent goes on, whatever the dock does.
      if (dockedBrowserAgent.viewMode !== "chrome") void dockedBrowserAgent.setViewMode(dockMode);
    }),
    dockedBrowserAgent.subscribe(showView),
    onWindowEvent("daravor-open-right-dock", open),
    onWindowEvent("daravor-open-studio-file", ({ path, line }) => {
      if (isElsewhere(path)) return void bringFile(path);
      open({ tab: "vyra_ide", subTab: "code" });
      void import("../../projects/workbench/open-studio-file.ts").then(({ openStudioFile }) => openStudioFile(path, line));
    }),
    followDockNews(),
  ];
  return () => stops.forEach((stop) => stop());
}

/** Such as what was fetched for the owner: the project's files don't show it. */
function isElsewhere(path: string): boolean {
  const plain = (name = "") => name.replaceAll("\\", "/");
  const folder = plain(projectOnScreen()?.path);
  // "/work/tea-shop" isn't in "/work/tea".
  return /^(?:[a-z]:)?\//i.test(plain(path)) && !(folder && plain(path).startsWith(`${folder}/`));
}

async function bringFile(path: string): Promise<void> {
  const file = await fetchLocalFile(path).catch(() => null);
  if (file) downloadFile(fileName(path), file);
  else showToast(`“${fileName(path)}” can't be opened here. It stands at ${path}`, { tone: "failed" });
}

function showView({ viewMode }: AgentStateSnapshot): void {
  if (viewMode === "popout" || viewMode === "chrome" || viewMode === frameLayout.getState().dockMode) return;
  frameLayout.setDockMode(viewMode);
}

/**
 * He may be typing a password, of which the rest would land in the page or in the chat. Or he looks at his own app, which is
 * what the agent works on.
 */
function isOwnerAtWorkInPanel(): boolean {
  const isPanelShown = dockState.getState().tab !== "screen" && frameLayout.getState().dockMode !== "closed";
  if (!isPanelShown) return false;
  const isWriting = Boolean(document.activeElement?.closest("#dock-content, [role='dialog']"));
  return isWriting || [...document.querySelectorAll("#dock-content [data-live-page]")].some((page) => page.checkVisibility());
}

function open(request: RightDockOpenRequest): void {
  if (typeof request === "object" && request?.preferSplitIfPlatformActive && isOwnerAtWorkInPanel()) {
    if (request.tab === "screen") noteBrowserNews();
    return;
  }
  const before = dockState.getState();
  const dock = answerDockRequest(before, request);
  const panel = dock && dockPanels.get(dock.tab);
  if (!panel) return;
  if (typeof request === "object" && request) select(request);
  if (before.tab === "platform" && dock.tab === "platform" && !dock.isSplit && isForBrowser(request)) noteBrowserNews();
  dockState.update(dock);
  if (dock.tab !== before.tab) sendWindowEvent("daravor-right-dock-tab-changed", dock.tab);
  if (frameLayout.getState().dockMode === "closed") frameLayout.setDockMode(panel.opensAs);
}

function isForBrowser(request: RightDockOpenRequest): boolean {
  return typeof request === "object" && request?.tab === "screen";
}

function select({ tab, planId, companyEntityId, version, reviewId, subTab, autoScanWeb }: Exclude<RightDockOpenRequest, string>): void {
  if ((tab === "plans" || tab === "atlas") && planId) selectPlan(planId, version, companyEntityId);
  if (tab === "reviews" && reviewId) focusArchitectReview(reviewId);
  if (tab === "xray" && (subTab || autoScanWeb)) void import("../panels/xray/xray-view.ts").then(({ answerXRayRequest }) => answerXRayRequest(subTab, autoScanWeb));
}
