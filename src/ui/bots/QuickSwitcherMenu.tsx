import { AppWindow, ClipboardList, Globe, LayoutGrid, MessageSquare, SquareArrowOutUpRight, type LucideIcon } from "lucide-react";
import { useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { playUiTickSound, uiSounds } from "#platform/ui-tick-sound.ts";
import { sendWindowEvent, type WindowEvents } from "#platform/windows/window-events.ts";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Menu } from "../kit/overlays/Menu.tsx";

type Workspace = WindowEvents["daravor-switch-workspace"]["workspace"];

const workspaces: { name: Workspace; label: string; icon: LucideIcon }[] = [
  { name: "chat", label: "Chat alone", icon: MessageSquare },
  { name: "browser", label: "Browser", icon: Globe },
  { name: "command_center", label: "Command center", icon: AppWindow },
  { name: "studio", label: "Plans", icon: ClipboardList },
];

/** Leads from any place of the studio to its four work surfaces. */
export function QuickSwitcherMenu({ onSwitch }: { onSwitch?: (workspace: Workspace) => void }) {
  const [current, setCurrent] = useState<Workspace>("chat");
  const hasSounds = useServiceState(uiSounds);

  function switchTo(workspace: Workspace) {
    playUiTickSound();
    setCurrent(workspace);
    if (onSwitch) onSwitch(workspace);
    else show(workspace, current);
  }

  return (
    <Menu
      trigger={<IconButton icon={LayoutGrid} label="Go to" />}
      entries={[
        ...workspaces.map(({ name, label, icon }) => ({ label, icon, onSelect: () => switchTo(name) })),
        "line",
        { label: "Command center in its own window", icon: SquareArrowOutUpRight, onSelect: openCommandCenter },
        { label: "Sounds", isChecked: hasSounds, onSelect: () => uiSounds.update((isOn) => !isOn) },
      ]}
    />
  );
}

function show(workspace: Workspace, current: Workspace): void {
  const isBrowserOpen = dockedBrowserAgent.getState().viewMode !== "closed" && current === "browser";
  if (workspace === "chat" || (workspace === "browser" && isBrowserOpen)) void dockedBrowserAgent.setViewMode("closed");
  else if (workspace === "browser") sendWindowEvent("daravor-open-right-dock", "screen");
  else sendWindowEvent("daravor-open-right-dock", { tab: workspace === "studio" ? "plans" : "vyra_ide" });
}

function openCommandCenter(): void {
  const features = "width=1560,height=920,menubar=no,toolbar=no,location=no,status=no";
  open(`${location.origin}${location.pathname}?popout=command-center`, "vyra_popout_command_center", features);
}
