/**
 * Does the work again and again, and leaves out a time while the last one isn't done. The page is hidden behind the game, where browsers
 * hold a page's own timers back for up to a minute, but not those of a worker. Gives back what ends it.
 */
export function every(ms: number, work: () => unknown): () => void {
  let isBusy = false;
  const tick = async () => {
    if (isBusy) return;
    isBusy = true;
    try {
      await work();
    } catch (error) {
      console.error("[DaraVor Game] a step of the co-pilot failed", error);
    } finally {
      isBusy = false;
    }
  };
  if (typeof Worker === "undefined") {
    const timer = setInterval(tick, ms);
    return () => clearInterval(timer);
  }
  const script = URL.createObjectURL(new Blob([`setInterval(() => postMessage(0), ${ms})`], { type: "text/javascript" }));
  const worker = new Worker(script);
  worker.onmessage = tick;
  return () => {
    worker.terminate();
    URL.revokeObjectURL(script);
  };
}
