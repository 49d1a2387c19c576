import type { ChildProcess } from "node:child_process";
import { statSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";

/** Most work is done by then, and would only leave half of it behind. */
const patienceMs = 2000;
const readUnasked = [".gitignore", ".gitattributes", ".gitmodules", ".git/config", ".git/info/exclude", ".git/info/attributes"];

/** All that the host has started. */
const running = new Set<ChildProcess>();

export function followGit(git: ChildProcess): void {
  running.add(git);
  for (const end of ["close", "error"]) git.once(end, () => running.delete(git));
}

export const runningGit = {
  async close(): Promise<void> {
    const deadline = Date.now() + patienceMs;
    while (running.size > 0 && Date.now() < deadline) await sleep(20);
    for (const git of running) git.kill();
  },
};

/** Git would wait for ever for what comes through it. */
export function refusePipes(folder: string): void {
  const pipe = readUnasked.find((name) => isPipe(join(folder, name)));
  if (pipe) throw new Error(`"${pipe}" is a pipe, and git would never finish reading it. Remove it first.`);
}

function isPipe(path: string): boolean {
  try {
    return statSync(path).isFIFO();
  } catch {
    return false;
  }
}
