import { pause } from "#common/pause.ts";

const idleMs = 15_000;
/** Longer waits only a page that the owner hasn't touched yet: it may not play. */
const resumePatienceMs = 1000;

/** One audio context for the whole window, asleep while nobody speaks. */
export function createStudioContext(isSounding: () => boolean) {
  let context: AudioContext | null = null;
  let idleTimer: ReturnType<typeof setTimeout> | undefined;

  return {
    /** Null where the page can't play samples. */
    async getStudioAudioContext(): Promise<AudioContext | null> {
      clearTimeout(idleTimer);
      try {
        if (!context || context.state === "closed") context = new AudioContext();
        if (context.state !== "running") {
          await Promise.race([context.resume(), pause(resumePatienceMs)]);
        }
        return context.state === "running" ? context : null;
      } catch {
        return null;
      }
    },

    scheduleStudioCtxIdleSuspend(): void {
      clearTimeout(idleTimer);
      idleTimer = setTimeout(() => {
        if (!isSounding() && context?.state === "running") void context.suspend().catch(() => {});
      }, idleMs);
    },
  };
}
