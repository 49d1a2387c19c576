/*
 * Draws a menu that leads to four workspaces, to the owner's devices and to the command center's
 * own window, and that switches the sounds. Which workspace is checked follows from two shared
 * states: whether the docked browser is closed, and which tab the dock has. A choice goes to
 * onSwitch if the caller gave one, otherwise out as a window event. The device entries join later,
 * through an import that starts after the first render.
 */
import { AppWindow, ClipboardList, Globe, LayoutGrid, MessageSquare, SquareArrowOutUpRight, type LucideIcon } from "lucide-react";
import { useEffect, useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { playUiTickSound, uiSounds } from "#platform/ui-tick-sound.ts";
import { sendWindowEvent, type WindowEvents } from "#platform/windows/window-events.ts";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { openPanelWindow } from "../docks/panels/open-panel-window.ts";
import { dockState, type DockTab } from "../docks/right-dock/dock-state.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Menu } from "../kit/overlays/Menu.tsx";
import type { MenuEntry } from "../kit/overlays/menu-entries.tsx";

type Workspace = WindowEvents["daravor-switch-workspace"]["workspace"];

const workspaces: { name: Workspace; label: string; icon: LucideIcon }[] = [
  { name: "chat", label: "Chat alone", icon: MessageSquare },
  { name: "browser", label: "Browser", icon: Globe },
  { name: "command_center", label: "Workbench", icon: AppWindow },
  { name: "studio", label: "Plans", icon: ClipboardList },
];

/**
 * A tab that isn't named here gives undefined, so no workspace is checked while it is open.
 */
const ofTab: Partial<Record<DockTab, Workspace>> = { screen: "browser", vyra_ide: "command_center", plans: "studio" };

/** Leads from any place of the studio to its four work surfaces, and to the owner's other devices. */
export function QuickSwitcherMenu({ onSwitch }: { onSwitch?: (workspace: Workspace) => void }) {
  const isDockClosed = useServiceState(dockedBrowserAgent, ({ viewMode }) => viewMode === "closed");
  const tab = useServiceState(dockState, (dock) => dock.tab);
  // A closed dock counts as chat, whatever its tab: with "plans" it gives "chat" when closed and
  // "studio" when open.
  const current = isDockClosed ? "chat" : ofTab[tab];
  const hasSounds = useServiceState(uiSounds);
  const devices = useDeviceEntries();

  function switchTo(workspace: Workspace) {
    playUiTickSound();
    // The caller gets the workspace as chosen, without the turn back to chat that the event makes.
    if (onSwitch) onSwitch(workspace);
    // What is open already closes.
    else sendWindowEvent("daravor-switch-workspace", { workspace: workspace === current ? "chat" : workspace });
  }

  return (
    <Menu
      align="end"
      trigger={<IconButton icon={LayoutGrid} label="Go to" />}
      entries={[
        ...workspaces.map(({ name, label, icon }) => ({ label, icon, isChecked: name === current, onSelect: () => switchTo(name) })),
        ...(devices.length > 0 ? (["line", ...devices] as const) : []),
        "line",
        { label: "Command center in its own window", icon: SquareArrowOutUpRight, onSelect: () => openPanelWindow("command-center") },
        { label: "Sounds", isChecked: hasSounds, onSelect: () => uiSounds.update((isOn) => !isOn) },
      ]}
    />
  );
}

/** They load once the studio stands. */
function useDeviceEntries(): MenuEntry[] {
  const [entries, setEntries] = useState<MenuEntry[]>([]);
  useEffect(() => {
    // Does nothing until the import is there, so that the cleanup can call it at any time.
    let stop = () => {};
    let isOver = false;
    void import("../devices/fleet/device-entries.ts").then(({ deviceEntries, followDevices }) => {
      // The cleanup has already run by then: to follow the devices now would leave a subscription
      // that nobody ends.
      if (isOver) return;
      setEntries(deviceEntries());
      stop = followDevices(() => setEntries(deviceEntries()));
    });
    return () => {
      isOver = true;
      stop();
    };
  }, []);
  return entries;
}
