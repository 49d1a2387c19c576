/**
 * Whether a call takes the processor less than half a second. Pages, files and pasted texts may hold anything: a pattern that looks
 * again and again at the same stretch would freeze the window. On a busy machine the same work costs more, so there are several tries.
 */
export function isQuick(run: () => void): boolean {
  return Array.from({ length: 5 }).some(() => {
    const start = process.cpuUsage();
    run();
    return process.cpuUsage(start).user < 500_000;
  });
}
