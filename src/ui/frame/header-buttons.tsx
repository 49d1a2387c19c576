/*
 * Buttons for the header that swap the panes, open the settings, lead to the cockpit, and open or
 * close the dock. Swapping and the dock button change `frameLayout` directly, whereas settings and
 * cockpit only send a window event and leave the rest to its listeners. Two of them draw nothing
 * when a click would have no use.
 */
import { ArrowLeftRight, Compass, PanelRightClose, PanelRightOpen, Settings } from "lucide-react";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { dockState } from "../docks/right-dock/dock-state.ts";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { frameLayout } from "./frame-layout.ts";
import { usePanes } from "./use-panes.ts";

/** Only while there is something to swap. In a narrow header it gives way: the dock has the same in its menu. */
export function SwapPanesButton() {
  const isSwapped = useServiceState(frameLayout, ({ isPaneSwapped }) => isPaneSwapped);
  const { isDockOpen, isDockBesideChat } = usePanes();
  // Both are tested because a closed dock still reports a side, and one above or over the chat has
  // no left or right to swap.
  if (!isDockOpen || !isDockBesideChat) return null;
  return (
    <IconButton
      icon={ArrowLeftRight}
      label="Swap Panes"
      isPressed={isSwapped}
      onClick={() => frameLayout.setPaneSwapped(!isSwapped)}
      className="@max-[440px]:hidden"
    />
  );
}

export function SettingsButton() {
  return <IconButton icon={Settings} label="Settings" onClick={() => sendWindowEvent("daravor-open-right-dock", "settings")} />;
}

export function openCockpit(): void {
  sendWindowEvent("daravor-switch-workspace", { workspace: "command_center", subTab: "atlas" });
}

/** Leads to the map of the owner's app, unless it's there already. */
export function CockpitButton() {
  // Any mode but "closed" counts as open, fullscreen too.
  const isOpen = useServiceState(frameLayout, ({ dockMode }) => dockMode !== "closed");
  const isThere = useServiceState(dockState, ({ tab }) => tab === "atlas" || tab === "vyra_ide");
  // The tab alone isn't enough: with the dock closed the button stays, even if the tab is already
  // the right one.
  if (isOpen && isThere) return null;
  return <IconButton icon={Compass} label="Cockpit" onClick={openCockpit} />;
}

/**
 * Opening goes through `dockPlace`, so a dock closed while "expanded" comes back expanded.
 */
export function DockButton() {
  const isOpen = useServiceState(frameLayout, ({ dockMode }) => dockMode !== "closed");
  return (
    <IconButton
      icon={isOpen ? PanelRightClose : PanelRightOpen}
      label={isOpen ? "Close the dock" : "Open the dock"}
      aria-controls="dock"
      onClick={isOpen ? frameLayout.closeDock : frameLayout.openDock}
    />
  );
}
