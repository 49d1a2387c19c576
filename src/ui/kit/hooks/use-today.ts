import { useSyncExternalStore } from "react";

/** The first moment of today. With a new day, whoever asks is drawn again, and all below it. */
export function useToday(): number {
  return useSyncExternalStore(followClock, () => new Date().setHours(0, 0, 0, 0));
}

/** A timer for midnight alone would stand still while the computer sleeps. */
function followClock(look: () => void): () => void {
  const timer = setInterval(look, 60_000);
  addEventListener("focus", look);
  return () => {
    clearInterval(timer);
    removeEventListener("focus", look);
  };
}
