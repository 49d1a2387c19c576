import { isPanelWindow, runInMainWindow } from "#platform/windows/main-window.ts";
import { notePageClosing } from "#platform/windows/page-closing.ts";

export interface Service {
  /** For the console, when something is wrong with it. */
  name: string;
  /** Gives back what ends the service, if there is anything to end. */
  start: () => void | (() => void);
  /** Panels in a window of their own too, every window with a chat, or only the one main window. */
  windows: "all" | "studio" | "main";
}

/** What ends each of those that run, in the order in which they began. */
let running: readonly (() => void)[] = [];

/**
 * Starts the services that this window needs, in their order. One that fails keeps neither the others nor the screen from
 * coming. They end in reverse order, when the window closes or with what this gives back.
 */
export function runServices(services: readonly Service[]): () => void {
  // Before the services' own listeners, which their ends take away: else they would do their last work twice.
  addEventListener("pagehide", onPageHide);
  const begun: (() => void)[] = [];
  for (const service of services) {
    if (isPanelWindow() && service.windows !== "all") continue;
    const start = () => startService(service);
    begun.push(service.windows === "main" ? runInMainWindow(start) : start());
  }
  running = [...running, ...begun];
  return () => endThese(begun);
}

// A page that the browser only lays aside goes on when the owner comes back.
function onPageHide({ persisted }: PageTransitionEvent): void {
  if (persisted) return;
  notePageClosing();
  endThese(running);
}

function endThese(ends: readonly (() => void)[]): void {
  const ending = running.filter((end) => ends.includes(end));
  running = running.filter((end) => !ends.includes(end));
  if (running.length === 0) removeEventListener("pagehide", onPageHide);
  for (const end of ending.toReversed()) end();
}

function startService({ name, start }: Service): () => void {
  const end = attempt(`The service "${name}" could not start.`, start);
  return () => void (end && attempt(`The service "${name}" could not end.`, end));
}

function attempt<Result>(failure: string, act: () => Result): Result | undefined {
  try {
    return act();
  } catch (error) {
    console.error(`[DaraVor Start] ${failure}`, error);
    return undefined;
  }
}
