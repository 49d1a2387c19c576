/*
 * Gives components the window's size and redraws them when it is resized.
 */
import { useSyncExternalStore } from "react";
import type { WindowSize } from "./arrange-panes.ts";

let size: WindowSize = { width: innerWidth, height: innerHeight };

export function useWindowSize(): WindowSize {
  return useSyncExternalStore(subscribe, getSize);
}

function getSize(): WindowSize {
  // React compares snapshots by identity, so the same object must come back until a number
  // changes; a fresh one each time would redraw without end.
  if (size.width !== innerWidth || size.height !== innerHeight) size = { width: innerWidth, height: innerHeight };
  return size;
}

function subscribe(redraw: () => void): () => void {
  addEventListener("resize", redraw);
  return () => removeEventListener("resize", redraw);
}
