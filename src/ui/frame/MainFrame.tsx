import { useEffect, type CSSProperties, type ReactNode } from "react";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { useViewport } from "../kit/hooks/use-viewport.ts";
import { PaneStrip } from "../kit/layout/PaneStrip.tsx";
import { Sheet } from "../kit/overlays/Sheet.tsx";
import type { PaneArrangement } from "./arrange-panes.ts";
import { DockPane } from "./DockPane.tsx";
import "./frame.css";
import { frameLayout } from "./frame-layout.ts";
import { usePanes } from "./use-panes.ts";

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
  const isSidebarSheetOpen = useServiceState(frameLayout, (layout) => layout.isSidebarSheetOpen);
  const viewport = useViewport();
  const panes = usePanes();
  const isChatCovered = panes.isDockOpen && panes.dockSide === "over";

  // Else it would open by itself when the window becomes small again.
  useEffect(() => {
    if (viewport === "desktop") frameLayout.closeSidebarSheet();
  }, [viewport]);

  return (
    <div className="frame" data-dock={panes.isDockOpen ? panes.dockSide : "closed"} style={sizesOf(panes)}>
      {viewport !== "phone" && (
        <nav aria-label="Sidebar" className="frame-sidebar flex min-w-0">
          <div className="flex min-w-0 flex-1 flex-col bg-pane">{panes.isSidebarRail ? sidebarRail : sidebar}</div>
          {viewport === "desktop" ? (
            <PaneStrip
              label="Width of the sidebar"
              grows="right"
              {...panes.sidebarWidth}
              onResize={frameLayout.dragSidebarTo}
              onToggle={() => frameLayout.setSidebarCollapsed(!panes.isSidebarRail)}
            />
          ) : (
            <div className="w-px bg-line" />
          )}
        </nav>
      )}
      {viewport !== "desktop" && (
        <Sheet isOpen={isSidebarSheetOpen} onClose={frameLayout.closeSidebarSheet} title="Chats" side="left">
          {sidebar}
        </Sheet>
      )}
      <header inert={isChatCovered} className="frame-header min-w-0 border-b border-line bg-pane">
        {header}
      </header>
      <main inert={isChatCovered} className="frame-chat flex min-h-0 min-w-0 flex-col bg-pane">
        {chat}
      </main>
      <DockPane panes={panes}>{dock}</DockPane>
    </div>
  );
}

function sizesOf({ sidebarWidth, dockSide, dockWidth, dockHeight }: PaneArrangement): CSSProperties {
  const isBesideChat = dockSide === "left" || dockSide === "right";
  return {
    "--sidebar-width": `${sidebarWidth.size}px`,
    "--dock-width": isBesideChat ? `${dockWidth.size}px` : "calc(100vw - var(--sidebar-width))",
    "--dock-height": dockSide === "above" ? `${dockHeight.size}px` : "100dvh",
  } as CSSProperties;
}
