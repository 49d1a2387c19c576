/**
 * Whether a call ends within half a second. Pages, files and pasted texts may hold anything: a pattern that looks again
 * and again at the same stretch would freeze the window. A busy machine gets several tries.
 */
export function isQuick(run: () => void): boolean {
  return Array.from({ length: 10 }).some(() => {
    const start = performance.now();
    run();
    return performance.now() - start < 500;
  });
}
