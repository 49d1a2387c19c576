import { Activity, type ReactNode } from "react";
import type { RightDockTab } from "#platform/windows/dock-request.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { dockState } from "../right-dock/dock-state.ts";

interface RestsBehindTabsProps {
  tab: RightDockTab;
  /** A window of its own has no tabs. */
  isPopout: boolean | undefined;
  children: ReactNode;
}

/** Ends a panel's effects while nobody sees its tab, and keeps what was found and typed there. */
export function RestsBehindTabs({ tab, isPopout = false, children }: RestsBehindTabsProps) {
  const isTabShown = useServiceState(dockState, (dock) => dock.tab === tab);
  const isDockOpen = useServiceState(frameLayout, ({ dockMode }) => dockMode !== "closed");
  return <Activity mode={isPopout || (isTabShown && isDockOpen) ? "visible" : "hidden"}>{children}</Activity>;
}
