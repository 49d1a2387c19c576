import { Columns2, PanelLeft, PanelRight, PanelTop, type LucideIcon } from "lucide-react";
import { frameLayout, type DockPlace } from "../../frame/frame-layout.ts";
import { usePanes } from "../../frame/use-panes.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Menu } from "../../kit/overlays/Menu.tsx";

const places: { mode: DockPlace; label: string; icon: LucideIcon }[] = [
  { mode: "compact", label: "Beside the chat", icon: PanelRight },
  { mode: "expanded", label: "Beside the chat, wide", icon: Columns2 },
  { mode: "inline_chat", label: "Above the messages", icon: PanelTop },
];

export function DockPlaceMenu() {
  const { dockMode, isPaneSwapped } = useServiceState(frameLayout);
  const { hasRoomBesideChat, isDockBesideChat } = usePanes();
  if (!hasRoomBesideChat) return null;

  const choices = places.map(({ mode, label, icon }) => ({
    label,
    icon,
    isChecked: dockMode === mode,
    onSelect: () => frameLayout.setDockMode(mode),
  }));
  const swap = {
    label: "On the left of the chat",
    icon: PanelLeft,
    isChecked: isPaneSwapped,
    onSelect: () => frameLayout.setPaneSwapped(!isPaneSwapped),
  };
  return (
    <Menu
      align="end"
      trigger={<IconButton icon={Columns2} label="Place of the dock" />}
      entries={isDockBesideChat ? [...choices, "line", swap] : choices}
    />
  );
}
