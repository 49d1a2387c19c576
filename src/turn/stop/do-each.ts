/** What the owner stops has to stop: none of the parts keeps the next from being done. */
export function doEach(...parts: readonly (() => unknown)[]): void {
  for (const part of parts) {
    // An `async` function turns whatever a part throws into a rejection.
    (async () => part())().catch((error: unknown) => console.error("[DaraVor Stop] a part of it failed", error));
  }
}
