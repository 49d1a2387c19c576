/*
 * Draws the dock's title bar and below it the content that it is given. Place and side are kept in
 * frameLayout: the buttons and the menu set them there, and the hooks bring the change back. A
 * phone gets only the title and the button that closes the dock.
 */
import { Columns2, Globe, Maximize2, Minimize2, PanelLeft, PanelRight, PanelTop, X, type LucideIcon } from "lucide-react";
import { useEffect, useState, type ReactNode } from "react";
import { followAgentView } from "../docks/browser/follow-agent-view.ts";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { useViewport } from "../kit/hooks/use-viewport.ts";
import { Menu } from "../kit/overlays/Menu.tsx";
import { frameLayout, type DockPlace } from "./frame-layout.ts";
import { usePanes } from "./use-panes.ts";

/** The working area beside the chat. What it holds starts with its first opening and then stays. */
export function Dock({ children }: { children: ReactNode }) {
  const dockMode = useServiceState(frameLayout, (layout) => layout.dockMode);
  const isPhone = useViewport() === "phone";
  const [wasOpened, setWasOpened] = useState(false);
  // Set while rendering, so React renders again at once with the content. Nothing sets it back, so
  // closing the dock leaves the content mounted with its state. The check of wasOpened keeps this
  // from looping.
  if (dockMode !== "closed" && !wasOpened) setWasOpened(true);
  // Starts with the mounting of the dock, not with its first opening, so also when it is closed.
  useEffect(followAgentView, []);

  return (
    <>
      <div className="flex h-bar shrink-0 items-center gap-1 border-b border-line pr-2 pl-3">
        <Globe aria-hidden className="mr-1 text-soft" />
        <h2 className="flex-1 font-medium">Browser</h2>
        {!isPhone && (
          <>
            <PlaceMenu />
            {dockMode === "fullscreen" ? (
              <IconButton icon={Minimize2} label="Show the chat" keys="Esc" onClick={frameLayout.openDock} />
            ) : (
              <IconButton icon={Maximize2} label="Cover the chat" onClick={() => frameLayout.setDockMode("fullscreen")} />
            )}
          </>
        )}
        <IconButton icon={X} label="Close the dock" onClick={frameLayout.closeDock} />
      </div>
      {wasOpened && children}
    </>
  );
}

/**
 * Fullscreen is missing because it has its own button in the title bar; while it is on, none of
 * these is checked.
 */
const places: { mode: DockPlace; label: string; icon: LucideIcon }[] = [
  { mode: "compact", label: "Beside the chat", icon: PanelRight },
  { mode: "expanded", label: "Beside the chat, wide", icon: Columns2 },
  { mode: "inline_chat", label: "Above the messages", icon: PanelTop },
];

function PlaceMenu() {
  const { dockMode, isPaneSwapped } = useServiceState(frameLayout);
  const { hasRoomBesideChat, dockSide } = usePanes();
  // Stands after both hooks, since React needs the same hooks in every render.
  if (!hasRoomBesideChat) return null;

  const choices = places.map(({ mode, label, icon }) => ({
    label,
    icon,
    isChecked: dockMode === mode,
    onSelect: () => frameLayout.setDockMode(mode),
  }));
  // This is a switch, not a fourth place: it can be checked together with one of them, and
  // choosing it again turns it off.
  const swap = {
    label: "On the left of the chat",
    icon: PanelLeft,
    isChecked: isPaneSwapped,
    onSelect: () => frameLayout.setPaneSwapped(!isPaneSwapped),
  };
  // The swap is offered only while the dock stands left or right. Above the messages or over the
  // chat it has no side to change.
  return (
    <Menu
      align="end"
      trigger={<IconButton icon={Columns2} label="Place of the dock" />}
      entries={dockSide === "left" || dockSide === "right" ? [...choices, "line", swap] : choices}
    />
  );
}
