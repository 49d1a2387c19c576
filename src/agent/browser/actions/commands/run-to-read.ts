import { isAway } from "#common/guards/programs/commands-in.ts";
import type { ScriptRun } from "#common/operations/coder-operations.ts";
import { createId } from "#common/ids.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { quotedWay } from "./quoted-way.ts";

/** Some programs wait for a password, or for a server that doesn't answer, and the step with them. */
const longestMs = 15_000;
/** For 100 photos there are thousands to start. */
const mostAtOnce = 12;
let running = 0;
const waiting: (() => void)[] = [];

/** Runs what changes nothing, to tell what another command would do. `within`: a folder, seen from the project's. Null where it can't run. */
export async function runToRead(command: string, folder: string, within = ""): Promise<ScriptRun | null> {
  if (isAway(within)) {
    const way = quotedWay(within);
    return way ? runToRead(`cd ${way} && ${command}`, folder) : null;
  }
  if (running < mostAtOnce) running++;
  else await new Promise<void>((resolve) => void waiting.push(resolve));
  try {
    return await runNow(command, [folder, within].filter(Boolean).join("/"));
  } finally {
    const next = waiting.shift();
    if (next) next();
    else running--;
  }
}

async function runNow(command: string, cwd: string): Promise<ScriptRun | null> {
  const shell = getShellBridge();
  const runId = createId("read");
  const end = setTimeout(() => void shell?.coderStopScript?.({ runId }).catch(() => {}), longestMs);
  const run = await shell?.coderRunScript?.({ runId, command, cwd, onlyReads: true }).catch(() => null);
  clearTimeout(end);
  return run ?? null;
}
