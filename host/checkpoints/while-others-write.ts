import { setTimeout as pause } from "node:timers/promises";
import { reasonOf } from "#common/text/reason-of.ts";

const mostTries = 10;
const pauseMs = 50;
/** Of a file that was written, removed or replaced while git read it, or of another git command under way. */
const passing = /failed to read|short read|no such file|unable to (?:stat|process path)|did not match any file|file exists|nothing to commit|^command failed/i;

/** Git gives up when a program writes to a file that it reads. A moment later it is done with that. */
export async function whileOthersWrite<Result>(work: () => Promise<Result>): Promise<Result> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await work();
    } catch (error) {
      if (tries === mostTries || !passing.test(reasonOf(error))) throw error;
      await pause(pauseMs * tries);
    }
  }
}
