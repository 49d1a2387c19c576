type WindowChange = "resize" | "online" | "offline";

/** What `useSyncExternalStore` subscribes to for a reading that the browser changes with these events. */
export function windowChanges(...events: readonly WindowChange[]): (redraw: () => void) => () => void {
  return (redraw) => {
    for (const event of events) addEventListener(event, redraw);
    return () => {
      for (const event of events) removeEventListener(event, redraw);
    };
  };
}
