import { useSyncExternalStore } from "react";
import { windowChanges } from "./window-changes.ts";

/** No bar of a browser is as high, and no keyboard as low. */
const leastHeight = 150;
const onResize = windowChanges("resize");
let tallest = { width: 0, height: 0 };

/** Whether a phone's own keyboard takes its part of the window. */
export function useKeyboardOnScreen(): boolean {
  return useSyncExternalStore(onResize, isKeyboardOnScreen);
}

function isKeyboardOnScreen(): boolean {
  // Turning the phone begins anew.
  if (innerWidth !== tallest.width || innerHeight > tallest.height) tallest = { width: innerWidth, height: innerHeight };
  const isWriting = document.activeElement?.matches("input, textarea, [contenteditable], docked-webview") ?? false;
  return isWriting && matchMedia("(pointer: coarse)").matches && tallest.height - innerHeight > leastHeight;
}
