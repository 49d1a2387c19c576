import type { ChildProcess } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";

/** Most work is done by then, and would only leave half of it behind. */
const gitPatienceMs = 2000;

/** All that the host has started. */
const running = new Set<ChildProcess>();

export function followGit(git: ChildProcess): void {
  running.add(git);
  for (const end of ["close", "error"]) git.once(end, () => running.delete(git));
}

export const runningGit = {
  async close(): Promise<void> {
    const deadline = performance.now() + gitPatienceMs;
    while (running.size > 0 && performance.now() < deadline) await sleep(20);
    for (const git of running) git.kill();
  },
};
