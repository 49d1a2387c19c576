import { getShellConnection } from "./shell-bridge.ts";
import { LostAnswerError } from "./shell-connection.ts";

/** The host may have stopped because of the very work. */
const mostAttempts = 3;

/** Whether the host that this page had is gone. */
export function isHostLost(): boolean {
  return getShellConnection()?.status.getState() === "lost";
}

/** Ends as soon as the host answers again, or with the signal. */
export function whenHostIsThere(signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (!isHostLost() || signal?.aborted) return resolve();
    const end = () => {
      stop?.();
      signal?.removeEventListener("abort", end);
      resolve();
    };
    const stop = getShellConnection()?.status.subscribe((status) => status !== "lost" && end());
    signal?.addEventListener("abort", end);
  });
}

/** For work that may be done twice: what a host that has stopped leaves unanswered is begun anew when it is back. */
export async function outlastHost<Result>(work: () => Promise<Result>): Promise<Result> {
  for (let attempt = 1; ; attempt += 1) {
    await whenHostIsThere();
    try {
      return await work();
    } catch (error) {
      const isUnanswered = error instanceof LostAnswerError || isHostLost();
      if (!isUnanswered || attempt === mostAttempts) throw error;
    }
  }
}
