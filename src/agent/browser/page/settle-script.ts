/** Runs in the page: ends when nothing has changed or loaded for a moment, at the latest after `longestMs`. */
export function waitUntilStill(longestMs: number, shortestMs: number): Promise<void> {
  const startedAt = performance.now();
  let changedAt = startedAt;
  const observer = new MutationObserver(() => void (changedAt = performance.now()));
  observer.observe(document.body, { childList: true, subtree: true, attributes: true, characterData: true });

  return new Promise((resolve) => {
    const check = () => {
      const now = performance.now();
      const lastLoad = performance.getEntriesByType("resource").at(-1) as PerformanceResourceTiming | undefined;
      const networkQuietMs = lastLoad?.responseEnd ? now - lastLoad.responseEnd : 9999;
      const isStill = now - changedAt >= 140 && networkQuietMs >= 220 && document.readyState !== "loading";
      if (now - startedAt < longestMs && !(now - startedAt >= shortestMs && isStill)) return void setTimeout(check, 45);
      observer.disconnect();
      resolve();
    };
    setTimeout(check, shortestMs);
  });
}
