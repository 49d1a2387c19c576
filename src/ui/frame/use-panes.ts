/*
 * Joins the stored layout, the viewport and the live window size, and hands them to `arrangePanes`
 * at every render.
 */
import { useSyncExternalStore } from "react";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { useViewport } from "../kit/hooks/use-viewport.ts";
import { arrangePanes, type PaneArrangement } from "./arrange-panes.ts";
import { frameLayout } from "./frame-layout.ts";
import { windowChanges } from "./window-changes.ts";

/**
 * Made once, outside the hook: a new subscribe function at each render would make React
 * unsubscribe and subscribe again.
 */
const onResize = windowChanges("resize");

/** How the panes stand in the window as it is now. */
export function usePanes(): PaneArrangement {
  const layout = useServiceState(frameLayout);
  const viewport = useViewport();
  const width = useSyncExternalStore(onResize, () => innerWidth);
  const height = useSyncExternalStore(onResize, () => innerHeight);
  return arrangePanes(layout, viewport, { width, height });
}
