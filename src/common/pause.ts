/** Rejects with the signal's reason as soon as that ends it. */
export function pause(lengthMs: number, signal?: AbortSignal): Promise<void> {
  signal?.throwIfAborted();
  return new Promise((resolve, reject) => {
    const stop = () => {
      clearTimeout(timer);
      reject(signal?.reason as Error);
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener("abort", stop);
      resolve();
    }, lengthMs);
    signal?.addEventListener("abort", stop, { once: true });
  });
}
