/** Does what can wait until the screen stands and nobody waits for anything. Gives back what calls it off. */
export function whenIdle(act: () => void): () => void {
  // Not in every browser.
  if (!("requestIdleCallback" in globalThis)) {
    const timer = setTimeout(act, 1_000);
    return () => clearTimeout(timer);
  }
  const request = requestIdleCallback(act, { timeout: 5_000 });
  return () => cancelIdleCallback(request);
}
