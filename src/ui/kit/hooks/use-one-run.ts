import { createContext, use, useState, type ComponentProps } from "react";

export const FormRunContext = createContext(false);

/** Whether what a button of this type has submitted still runs. */
export function useFormRun(type: ComponentProps<"button">["type"]): boolean {
  return use(FormRunContext) && type === "submit";
}

/**
 * Does nothing while the promise that the handler gave back last still runs: a second click would send, pay or create
 * once more. `name` tells apart what one button offers in turn, so that "Stop" never waits for "Start".
 */
export function useOneRun<Args extends unknown[]>(handler: ((...args: Args) => unknown) | undefined, name?: unknown) {
  const [running, setRunning] = useState<{ name: unknown } | null>(null);
  const isRunning = running !== null && running.name === name;

  function start(...args: Args): void {
    if (isRunning) return;
    const work = handler?.(...args);
    if (!(work instanceof Promise)) return;
    const run = { name };
    setRunning(run);
    void work.finally(() => setRunning((current) => (current === run ? null : current)));
  }
  return { isRunning, start };
}
