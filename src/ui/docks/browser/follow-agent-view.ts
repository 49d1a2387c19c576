import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { frameLayout } from "../../frame/frame-layout.ts";

/** Keeps the dock and the agent's view mode the same, whichever changes. Gives back what ends that. */
export function followAgentView(): () => void {
  const stops = [
    frameLayout.subscribe(({ dockMode }) => dockedBrowserAgent.setViewMode(dockMode)),
    dockedBrowserAgent.subscribe(({ viewMode }) => {
      if (viewMode === "popout" || viewMode === "chrome" || viewMode === frameLayout.getState().dockMode) return;
      frameLayout.setDockMode(viewMode);
    }),
    onWindowEvent("daravor-open-right-dock", () => {
      if (frameLayout.getState().dockMode === "closed") frameLayout.openDock();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
