import { useSyncExternalStore } from "react";

/** The first moment of today. With a new day, whoever asks is drawn again, and all below it. */
export function useToday(): number {
  return useSyncExternalStore(followClock, () => new Date().setHours(0, 0, 0, 0));
}

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setInterval> | undefined;

/** One timer for all who ask. One for midnight would stand still while the computer sleeps. */
function followClock(listener: () => void): () => void {
  if (listeners.size === 0) {
    timer = setInterval(look, 60_000);
    addEventListener("focus", look);
  }
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearInterval(timer);
    removeEventListener("focus", look);
  };
}

function look(): void {
  for (const listener of [...listeners]) listener();
}
