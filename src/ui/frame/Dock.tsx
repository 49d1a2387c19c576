import { Columns2, Globe, Maximize2, PanelRight, PanelTop, X, type LucideIcon } from "lucide-react";
import { useState, type ReactNode } from "react";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { useViewport } from "../kit/hooks/use-viewport.ts";
import { Menu } from "../kit/overlays/Menu.tsx";
import { frameLayout, type DockMode } from "./frame-layout.ts";

const places: { mode: DockMode; label: string; icon: LucideIcon }[] = [
  { mode: "compact", label: "Beside the chat", icon: PanelRight },
  { mode: "expanded", label: "Beside the chat, wide", icon: Columns2 },
  { mode: "inline_chat", label: "Above the messages", icon: PanelTop },
  { mode: "fullscreen", label: "Over the chat", icon: Maximize2 },
];

/** The working area beside the chat. What it holds starts with its first opening and then stays. */
export function Dock({ children }: { children: ReactNode }) {
  const dockMode = useServiceState(frameLayout, (layout) => layout.dockMode);
  const isPhone = useViewport() === "phone";
  const [wasOpened, setWasOpened] = useState(false);
  if (dockMode !== "closed" && !wasOpened) setWasOpened(true);

  return (
    <>
      <div className="flex h-11 shrink-0 items-center gap-1 border-b border-line px-2">
        <Globe aria-hidden className="mx-1 text-soft" />
        <h2 className="flex-1 font-medium">Browser</h2>
        {!isPhone && <PlaceMenu />}
        <IconButton icon={X} label="Close the dock" onClick={() => frameLayout.setDockMode("closed")} />
      </div>
      {wasOpened && children}
    </>
  );
}

function PlaceMenu() {
  const { dockMode, isPaneSwapped } = useServiceState(frameLayout);
  const choices = places.map(({ mode, label, icon }) => ({
    label,
    icon,
    isChecked: dockMode === mode,
    onSelect: () => frameLayout.setDockMode(mode),
  }));
  const swap = {
    label: "Dock on the left of the chat",
    isChecked: isPaneSwapped,
    onSelect: () => frameLayout.setPaneSwapped(!isPaneSwapped),
  };
  const currentIcon = places.find(({ mode }) => mode === dockMode)?.icon ?? PanelRight;
  return (
    <Menu
      align="end"
      trigger={<IconButton icon={currentIcon} label="Place of the dock" />}
      entries={[...choices, "line", swap]}
    />
  );
}
