let isClosing = false;

/**
 * Whether this page is on its way out. It still runs for a moment, in which every request breaks
 * off: that is no failure, and nothing may follow from it.
 */
export function isPageClosing(): boolean {
  return isClosing;
}

/** To be called before anything else that happens as the page goes. */
export function notePageClosing(): void {
  isClosing = true;
}
