import type { Viewport } from "../kit/hooks/use-viewport.ts";
import type { DockMode, FrameLayout } from "./frame-layout.ts";
import { clamp, dockWidthBounds, inlineDockHeightBounds, sidebarRailWidth } from "./pane-sizes.ts";

export interface WindowSize {
  width: number;
  height: number;
}

export interface PaneArrangement {
  /** What the window has room for, which isn't always what the owner chose. */
  dockMode: DockMode;
  sidebarWidth: number;
  dockWidth: number;
  inlineDockHeight: number;
}

const minChatWidth = 360;
/** Narrower windows show the dock above the messages instead of beside them. */
const minWidthForSideDock = 920;

export function arrangePanes(layout: FrameLayout, viewport: Viewport, window: WindowSize): PaneArrangement {
  const isBeside = layout.dockMode === "compact" || layout.dockMode === "expanded";
  const dockMode = isBeside && viewport !== "phone" && window.width < minWidthForSideDock ? "inline_chat" : layout.dockMode;

  const isRail = viewport === "tablet" || layout.isSidebarCollapsed;
  const sidebarWidth = viewport === "phone" ? 0 : isRail ? sidebarRailWidth : layout.sidebarWidth;

  const widthBounds = dockWidthBounds(window.width);
  const chosenWidth =
    dockMode === "expanded" ? window.width * 0.58 : (layout.dockWidth ?? Math.max(380, window.width * 0.38));
  const room = window.width - sidebarWidth - minChatWidth;
  const heightBounds = inlineDockHeightBounds(window.height);

  return {
    dockMode,
    sidebarWidth,
    dockWidth: clamp(Math.min(chosenWidth, room), widthBounds.min, widthBounds.max),
    inlineDockHeight: clamp(layout.inlineDockHeight ?? window.height * 0.45, heightBounds.min, heightBounds.max),
  };
}
