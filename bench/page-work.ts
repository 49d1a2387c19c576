import type { Page } from "@playwright/test";

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  args: { name?: string };
  /** Time of the processor, in microseconds. */
  tdur?: number;
}

/**
 * How long each piece of work took on the page's thread meanwhile, in milliseconds; the longest comes first.
 * It is time of the processor: what else the machine does hardly counts.
 */
export async function measureWork(page: Page, act: () => Promise<unknown>): Promise<number[]> {
  const browser = page.context().browser();
  if (!browser) throw new Error("The page has no browser of its own.");
  await browser.startTracing(page, { categories: ["toplevel"] });
  await act();
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] };

  const threads = traceEvents.filter(({ name, args }) => name === "thread_name" && args.name === "CrRendererMain");
  const works = threads.map((thread) =>
    traceEvents
      .filter(({ name, pid, tid }) => name === "ThreadControllerImpl::RunTask" && pid === thread.pid && tid === thread.tid)
      .map(({ tdur = 0 }) => tdur / 1000)
      .sort((one, other) => other - one),
  );
  // Browsers keep a process in reserve, and docked pages have their own.
  return works.sort((one, other) => sum(other) - sum(one))[0] ?? [];
}

export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
