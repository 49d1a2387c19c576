import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { askRepository } from "../checkpoints/exact-git.ts";
import { look } from "../checkpoints/kept-files.ts";
import { headOf, readStatus } from "./repository-state.ts";

const betweenLooksMs = 1000;
const longestWaitMs = 3000;

interface RepositoryRest {
  /** Nobody wrote to the files between two looks, and no git command is under way. */
  quiescent: boolean;
  gitLockPresent: boolean;
  headHash: string;
}

export async function lookForRest(folder: string, { waitIfBusy }: { waitIfBusy: boolean }): Promise<RepositoryRest> {
  const [lockName = ""] = await askRepository(folder, "--git-path", "index.lock");
  const isLocked = () => existsSync(resolve(folder, lockName));
  const end = performance.now() + longestWaitMs;
  let before = await stateOf(folder);
  for (;;) {
    await wait(betweenLooksMs);
    const now = await stateOf(folder);
    const gitLockPresent = isLocked();
    const quiescent = now === before && !gitLockPresent;
    if (quiescent || !waitIfBusy || performance.now() + betweenLooksMs > end) return { quiescent, gitLockPresent, headHash: await headOf(folder) };
    before = now;
  }
}

/** A file that is written to again and again has the same status each time. */
async function stateOf(folder: string): Promise<string> {
  const entries = await readStatus(folder);
  return JSON.stringify([await headOf(folder), entries.map((entry) => {
    const file = look(join(folder, entry.path));
    return [entry, file?.mtimeMs, file?.size];
  })]);
}
