/** How far the owner can drag the panes of the main window, in pixels. */

export const sidebarBounds = { min: 260, max: 460, start: 300 };
export const sidebarRailWidth = 64;
/** A sidebar dragged narrower than this becomes a rail. */
const railThreshold = 110;

export function sidebarAfterDrag(x: number): { isCollapsed: boolean; width?: number } {
  if (x < railThreshold) return { isCollapsed: true };
  return { isCollapsed: false, width: clamp(x, sidebarBounds.min, sidebarBounds.max) };
}

export function dockWidthBounds(windowWidth: number) {
  return { min: 300, max: Math.max(300, Math.round(windowWidth * 0.85)) };
}

export function inlineDockHeightBounds(windowHeight: number) {
  return { min: 165, max: Math.max(260, Math.round(windowHeight * 0.65)) };
}

export function clamp(size: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, Math.round(size)));
}
