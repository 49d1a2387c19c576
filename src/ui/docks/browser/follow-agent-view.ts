import type { AgentStateSnapshot } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { frameLayout } from "../../frame/frame-layout.ts";

/** Keeps the dock and the agent's view mode the same, whichever changes. Gives back what ends that. */
export function followAgentView(): () => void {
  const showView = ({ viewMode }: AgentStateSnapshot) => {
    if (viewMode === "popout" || viewMode === "chrome" || viewMode === frameLayout.getState().dockMode) return;
    frameLayout.setDockMode(viewMode);
  };
  // A task may have begun before the dock was there.
  showView(dockedBrowserAgent.getState());
  const stops = [
    frameLayout.subscribe(({ dockMode }) => {
      // There the agent goes on, whatever the dock does.
      if (dockedBrowserAgent.viewMode !== "chrome") void dockedBrowserAgent.setViewMode(dockMode);
    }),
    dockedBrowserAgent.subscribe(showView),
    onWindowEvent("daravor-open-right-dock", () => {
      if (frameLayout.getState().dockMode === "closed") frameLayout.openDock();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
