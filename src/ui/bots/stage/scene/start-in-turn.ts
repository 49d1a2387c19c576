import { whenIdle } from "#platform/windows/when-idle.ts";

let lastTurn: Promise<void> = Promise.resolve();

/** Each first picture of a stage makes the screen stall. So they come one after another, when nobody waits for anything. */
export function startInTurn(start: () => void | Promise<void>): void {
  lastTurn = lastTurn.then(() => new Promise<void>((resolve) => void whenIdle(resolve))).then(start);
}
