import type { CSSProperties, ReactNode } from "react";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { useViewport } from "../kit/hooks/use-viewport.ts";
import { PaneStrip } from "../kit/layout/PaneStrip.tsx";
import { Sheet } from "../kit/overlays/Sheet.tsx";
import { arrangePanes } from "./arrange-panes.ts";
import { DockPane } from "./DockPane.tsx";
import "./frame.css";
import { frameLayout } from "./frame-layout.ts";
import { sidebarBounds, sidebarRailWidth } from "./pane-sizes.ts";
import { useWindowSize } from "./use-window-size.ts";

interface MainFrameProps {
  sidebar: ReactNode;
  /** Stands for the sidebar where there is little room. */
  sidebarRail: ReactNode;
  header: ReactNode;
  chat: ReactNode;
  dock: ReactNode;
}

/** The main window: sidebar, chat and dock. */
export function MainFrame({ sidebar, sidebarRail, header, chat, dock }: MainFrameProps) {
  const layout = useServiceState(frameLayout);
  const viewport = useViewport();
  const windowSize = useWindowSize();
  const panes = arrangePanes(layout, viewport, windowSize);
  const isRail = viewport === "tablet" || layout.isSidebarCollapsed;
  const sizes = {
    "--sidebar-width": `${panes.sidebarWidth}px`,
    "--dock-width": `${panes.dockWidth}px`,
    "--inline-dock-height": `${panes.inlineDockHeight}px`,
  } as CSSProperties;

  return (
    <div
      className="frame"
      data-viewport={viewport}
      data-dock={panes.dockMode}
      data-swapped={layout.isPaneSwapped}
      style={sizes}
    >
      {viewport !== "phone" && (
        <div className="frame-sidebar flex min-w-0">
          <nav aria-label="Sidebar" className="flex min-w-0 flex-1 flex-col bg-pane">
            {isRail ? sidebarRail : sidebar}
          </nav>
          {viewport === "desktop" ? (
            <PaneStrip
              label="Width of the sidebar"
              grows="right"
              size={panes.sidebarWidth}
              min={sidebarRailWidth}
              max={sidebarBounds.max}
              onResize={frameLayout.dragSidebarTo}
            />
          ) : (
            <div className="w-px bg-line" />
          )}
        </div>
      )}
      {viewport !== "desktop" && (
        <Sheet isOpen={layout.isSidebarSheetOpen} onClose={frameLayout.closeSidebarSheet} title="Chats" side="left">
          {sidebar}
        </Sheet>
      )}
      <header className="frame-header min-w-0 border-b border-line bg-pane">{header}</header>
      <main className="frame-chat flex min-h-0 min-w-0 flex-col bg-pane">{chat}</main>
      <DockPane panes={panes} isSwapped={layout.isPaneSwapped} windowSize={windowSize}>
        {dock}
      </DockPane>
    </div>
  );
}
