import type { ReactNode } from "react";
import { classes } from "../kit/classes.ts";
import { PaneStrip } from "../kit/layout/PaneStrip.tsx";
import type { PaneArrangement, WindowSize } from "./arrange-panes.ts";
import { frameLayout } from "./frame-layout.ts";
import { dockWidthBounds, inlineDockHeightBounds } from "./pane-sizes.ts";

interface DockPaneProps {
  panes: PaneArrangement;
  isSwapped: boolean;
  windowSize: WindowSize;
  children: ReactNode;
}

/** The dock and the strip that sizes it. Its content keeps its place in the document in every mode. */
export function DockPane({ panes, isSwapped, windowSize, children }: DockPaneProps) {
  const { dockMode } = panes;
  const isBeside = dockMode === "compact" || dockMode === "expanded";
  const direction = dockMode === "inline_chat" ? "flex-col-reverse" : isSwapped ? "flex-row-reverse" : "flex-row";

  return (
    <aside
      aria-label="Dock"
      inert={dockMode === "closed"}
      className={classes("frame-dock flex min-h-0 min-w-0", direction)}
    >
      {isBeside && (
        <PaneStrip
          label="Width of the dock"
          grows={isSwapped ? "right" : "left"}
          size={panes.dockWidth}
          {...dockWidthBounds(windowSize.width)}
          onResize={frameLayout.setDockWidth}
        />
      )}
      {dockMode === "inline_chat" && (
        <PaneStrip
          label="Height of the dock"
          grows="down"
          size={panes.inlineDockHeight}
          {...inlineDockHeightBounds(windowSize.height)}
          onResize={frameLayout.setInlineDockHeight}
        />
      )}
      <div key="content" className="flex min-h-0 min-w-0 flex-1 flex-col bg-pane">
        {children}
      </div>
    </aside>
  );
}
