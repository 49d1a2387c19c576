import type { Viewport } from "../kit/hooks/use-viewport.ts";
import type { FrameLayout } from "./frame-layout.ts";
import { clamp, dockWidthBounds, inlineDockHeightBounds, sidebarRailWidth, sidebarWidths } from "./pane-sizes.ts";

/** In pixels, and how far it can be dragged in this window. */
interface PaneSize {
  size: number;
  min: number;
  max: number;
}

/** What the window has room for, which isn't always what the owner chose. */
export interface PaneArrangement {
  isSidebarRail: boolean;
  sidebarWidth: PaneSize;
  hasRoomBesideChat: boolean;
  /** Else the dock always covers the chat. */
  hasRoomWithChat: boolean;
  isDockOpen: boolean;
  /** Seen from the chat. Holds for a closed dock too, which keeps its size. */
  dockSide: "left" | "right" | "above" | "over";
  isDockBesideChat: boolean;
  /** Beside the chat. */
  dockWidth: PaneSize;
  /** Above the messages. */
  dockHeight: PaneSize;
}

const minChatWidth = 360;
/** What is left beyond it goes to the dock, whose pages are shown smaller than they are. */
const usualChatWidth = 440;
const minCompactDockWidth = 380;
const minWindowWidthForDockBeside = 920;
/** A phone on its side is lower. */
const minWindowHeightForDockAbove = 540;

export function arrangePanes(
  layout: FrameLayout,
  viewport: Viewport,
  window: { width: number; height: number },
): PaneArrangement {
  const isSidebarRail = viewport === "tablet" || layout.isSidebarCollapsed;
  const maxSidebarWidth = Math.min(sidebarWidths.max, window.width - minChatWidth - minCompactDockWidth);
  const panelWidth = clamp(layout.sidebarWidth, sidebarWidths.min, maxSidebarWidth);
  const sidebarWidth = viewport === "phone" || !layout.hasSidebar ? 0 : isSidebarRail ? sidebarRailWidth : panelWidth;

  const hasRoomBesideChat = window.width >= minWindowWidthForDockBeside;
  const hasRoomAboveChat = window.height >= minWindowHeightForDockAbove;
  const hasRoomWithChat = viewport !== "phone" && (hasRoomBesideChat || hasRoomAboveChat);
  const widthBounds = dockWidthBounds(window.width);
  const maxDockWidth = Math.min(widthBounds.max, window.width - sidebarWidth - minChatWidth);
  const readableWidth = Math.min(window.width * 0.5, window.width - sidebarWidth - usualChatWidth);
  const compactWidth = layout.dockWidth ?? Math.max(minCompactDockWidth, window.width * 0.38, readableWidth);
  const dockWidth = layout.dockPlace === "expanded" ? window.width * 0.58 : compactWidth;

  const heightBounds = inlineDockHeightBounds(window.height);
  const dockHeight = layout.inlineDockHeight ?? window.height * 0.45;

  const dockSide = sideOfDock();

  return {
    isSidebarRail,
    sidebarWidth: { size: sidebarWidth, min: sidebarRailWidth, max: maxSidebarWidth },
    hasRoomBesideChat,
    hasRoomWithChat,
    isDockOpen: layout.dockMode !== "closed",
    dockSide,
    isDockBesideChat: dockSide === "left" || dockSide === "right",
    dockWidth: { size: clamp(dockWidth, widthBounds.min, maxDockWidth), min: widthBounds.min, max: maxDockWidth },
    dockHeight: { size: clamp(dockHeight, heightBounds.min, heightBounds.max), ...heightBounds },
  };

  function sideOfDock() {
    if (!hasRoomWithChat || layout.dockMode === "fullscreen") return "over";
    if (!hasRoomBesideChat || (layout.dockPlace === "inline_chat" && hasRoomAboveChat)) return "above";
    return layout.isPaneSwapped ? "left" : "right";
  }
}
