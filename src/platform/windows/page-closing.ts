let isClosing = false;

/**
 * Whether this page is on its way out. It still runs for a moment, in which every request breaks
 * off: that is no failure, and nothing may follow from it.
 */
export function isPageClosing(): boolean {
  return isClosing;
}

// A page that the browser only lays aside comes back as it was.
globalThis.addEventListener?.("pagehide", ({ persisted }) => (isClosing = !persisted));
