/** How far the owner can drag the panes of the main window, in pixels. */

export const sidebarRailWidth = 64;
/** The sidebar in full; dragged narrower than `railBelow` it becomes a rail. */
export const sidebarWidths = { min: 260, max: 460, start: 300, railBelow: 110 };

export function dockWidthBounds(windowWidth: number) {
  return { min: 300, max: Math.max(300, Math.round(windowWidth * 0.85)) };
}

export function inlineDockHeightBounds(windowHeight: number) {
  return { min: 165, max: Math.max(260, Math.round(windowHeight * 0.65)) };
}

export function clamp(size: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, Math.round(size)));
}
