/*
 * Sorts the window's width into three classes and draws again when it crosses one of the two
 * bounds. A change event carries no value along: it only makes React ask the queries afresh.
 */
import { useSyncExternalStore } from "react";

export type Viewport = "phone" | "tablet" | "desktop";

/** The widths at which `tablet:` and `desktop:` classes begin to count. */
const tablet = "(width >= 768px)";
const desktop = "(width >= 1100px)";

export function useViewport(): Viewport {
  return useSyncExternalStore(subscribe, getViewport);
}

export function getViewport(): Viewport {
  // The wider bound is asked first, since 1200px matches both queries. 800px matches only
  // `tablet`, and 500px neither, which leaves "phone".
  if (matchMedia(desktop).matches) return "desktop";
  return matchMedia(tablet).matches ? "tablet" : "phone";
}

function subscribe(redraw: () => void): () => void {
  const queries = [matchMedia(tablet), matchMedia(desktop)];
  for (const query of queries) query.addEventListener("change", redraw);
  return () => {
    for (const query of queries) query.removeEventListener("change", redraw);
  };
}
