import { observable } from "#platform/state/observable.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import type { PaneArrangement } from "../../../frame/arrange-panes.ts";
import { clamp } from "../../../frame/pane-sizes.ts";

const places = ["sidebar", "window", "hidden"] as const;
/** At the head of the sidebar, over the whole window, or nowhere. */
export type StagePlace = (typeof places)[number];

/** In pixels. */
export const stageSizes = {
  docked: { key: "daravor_docked_stage_size_px", min: 110, max: 360, start: 150 },
  floating: { key: "daravor_floating_stage_size_px", min: 140, max: 520, start: 240 },
  inChat: { key: "daravor_inchat_platform_face_h", min: 84, max: 280, start: 120 },
};
type SizeName = keyof typeof stageSizes;

/** What of the window stays free beside it. */
const edges = { x: 82, y: 132 };
const belowHeader = 64;

const placeKey = "daravor_stage_place";

const layout = observable({
  place: places.find((place) => place === keyValueStore.read(placeKey)) ?? "sidebar",
  docked: storedSize("docked"),
  floating: storedSize("floating"),
  inChat: storedSize("inChat"),
  /** Over the window, once the owner has moved it there. */
  moved: null as { x: number; y: number } | null,
});

/** Where the owner has put the stage. */
export const stagePlace = {
  getState: layout.getState,
  subscribe: layout.subscribe,

  put(place: StagePlace): void {
    layout.update((current) => ({ ...current, place }));
    keyValueStore.write(placeKey, place);
  },

  resize(name: SizeName, px: number): void {
    const { key, min, max } = stageSizes[name];
    const size = clamp(px, min, max);
    layout.update((current) => ({ ...current, [name]: size }));
    keyValueStore.write(key, String(size));
  },

  /** Over the window, and never out of it. */
  moveTo(x: number, y: number): void {
    layout.update((current) => ({
      ...current,
      moved: {
        x: clamp(x, 8, Math.max(24, innerWidth - (current.floating + edges.x))),
        y: clamp(y, 8, Math.max(24, innerHeight - (current.floating + edges.y))),
      },
    }));
  },
};

/** With its handle. */
const heightOf = (floating: number) => floating + 40;

/** What the sidebar leaves free at its end: until the owner moves the stage, it floats there. 0 where that would take too much of the list. */
export function roomInSidebar({ place, floating, moved }: ReturnType<typeof layout.getState>, { isSidebarRail, sidebarWidth }: PaneArrangement): number {
  const fits = !isSidebarRail && sidebarWidth.size >= floating + 16 && innerHeight >= 3 * floating;
  return place === "window" && !moved && fits ? heightOf(floating) : 0;
}

/** Where the stage floats: at first in its room in the sidebar, else over the upper end of the chat. */
export function floatingPlace(stage: ReturnType<typeof layout.getState>, panes: PaneArrangement): { x: number; y: number } {
  const { floating, moved } = stage;
  if (moved) return moved;
  const { sidebarWidth, dockWidth, dockSide, isDockOpen } = panes;
  if (roomInSidebar(stage, panes) > 0) return { x: Math.round((sidebarWidth.size - floating) / 2), y: innerHeight - heightOf(floating) };
  const left = sidebarWidth.size + (isDockOpen && dockSide === "left" ? dockWidth.size : 0);
  const right = innerWidth - (isDockOpen && dockSide === "right" ? dockWidth.size : edges.x);
  return { x: Math.max(left + 8, right - floating - 16), y: belowHeader };
}

function storedSize(name: SizeName): number {
  const { key, min, max, start } = stageSizes[name];
  const px = Number.parseInt(keyValueStore.read(key) ?? "", 10);
  return px > 0 ? clamp(px, min, max) : start;
}
