/*
 * Holds the height of the sidebar's stage in an observable and in the key-value store, kept
 * between 110 and 360 both when read and when set.
 */
import { observable } from "#platform/state/observable.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { clamp } from "../../frame/pane-sizes.ts";

const key = "daravor_docked_stage_size_px";
export const stageHeights = { min: 110, max: 360, start: 150 };

/**
 * Runs while the module loads, so key and stageHeights must stand above it.
 */
const height = observable(stored());

/** How high the stage at the head of the sidebar is, in pixels. */
export const stageHeight = {
  getState: height.getState,
  subscribe: height.subscribe,
  set(px: number): void {
    const next = clamp(px, stageHeights.min, stageHeights.max);
    height.update(next);
    keyValueStore.write(key, String(next));
  },
};

function stored(): number {
  const px = Number.parseInt(keyValueStore.read(key) ?? "", 10);
  // A missing or unreadable entry parses to NaN, which fails this test as zero does, and gives
  // 150; a stored 900 gives 360.
  return px > 0 ? clamp(px, stageHeights.min, stageHeights.max) : stageHeights.start;
}
