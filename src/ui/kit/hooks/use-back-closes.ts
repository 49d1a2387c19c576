import { useEffect, useEffectEvent } from "react";
import { getViewport } from "./use-viewport.ts";

/** What lies over the page, the topmost last: each has an entry of its own in the browser's history. */
let open: readonly (() => void)[] = [];
let isGoingBack = false;
let isToCompare = false;

/** A phone's Back, the gesture or the button, closes what was opened last, and leaves the studio only from its first screen. */
export function useBackCloses(isOpen: boolean, close: () => void): void {
  const closeNow = useEffectEvent(close);
  useEffect(() => {
    if (getViewport() === "desktop") return;
    addEventListener("popstate", follow);
    // Also where nothing is open: a reload has closed all of it.
    compareLater();
    if (!isOpen) return;
    const closing = () => closeNow();
    open = [...open, closing];
    return () => {
      open = open.filter((other) => other !== closing);
      compareLater();
    };
  }, [isOpen]);
}

/** A menu that closes as its dialog opens hands its entry on. */
function compareLater(): void {
  if (isToCompare) return;
  isToCompare = true;
  setTimeout(() => {
    isToCompare = false;
    compareWithHistory();
  });
}

function compareWithHistory(): void {
  const tooMany = entriesHere() - open.length;
  if (isGoingBack || tooMany === 0) return;
  if (tooMany > 0) {
    isGoingBack = true;
    return history.go(-tooMany);
  }
  for (let entry = entriesHere() + 1; entry <= open.length; entry += 1) history.pushState({ openLayers: entry }, "");
}

function entriesHere(): number {
  const state: unknown = history.state;
  return typeof state === "object" && state !== null && "openLayers" in state ? Number(state.openLayers) : 0;
}

function follow(): void {
  if (!isGoingBack) for (const close of open.slice(entriesHere()).toReversed()) close();
  isGoingBack = false;
  // What didn't close, or has opened meanwhile, gets its entry again.
  compareLater();
}
