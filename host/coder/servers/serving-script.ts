import { setTimeout as pause } from "node:timers/promises";
import { serverScripts } from "#common/projects/server-scripts.ts";
import { isServedFrom, listenersIn } from "../../tester/who-serves.ts";
import { isListening, type RunningServer } from "./dev-server.ts";
import { howPagesRenew, severalPrograms } from "./how-pages-renew.ts";
import { findServerAddress } from "./server-address.ts";

const packageScript = /^(?:npm|pnpm|yarn|bun)(?: run)? ([\w:.-]+)$/;
const plainFolder = /^cd ([\w./-]+)$/;
const lookEveryMs = 300;
/** How long a program that listens has to be quiet until it counts as a server: a test may wait as quietly for a page of the one that it has started. */
const usualQuiet = { aloneMs: 15_000, besideOthersMs: 45_000 };
const knownServer = { aloneMs: 0, besideOthersMs: 0 };

export interface LastStep {
  line: string;
  /** Seen from where the whole line runs. */
  folder: string;
  /** The script of package.json that it runs, if servers are called so. */
  script: string | undefined;
}

/** "npm run dev" of "cd web && npm install && npm run dev"; undefined where more than one program may be at work in the end. */
export function lastStepOf(command: string): LastStep | undefined {
  const steps = command.split("&&").map((step) => step.trim());
  const line = steps.pop() ?? "";
  const [, wanted] = packageScript.exec(line) ?? [];
  const [, folder = "."] = plainFolder.exec(steps[0] ?? "") ?? [];
  const goesOn = steps.slice(folder === "." ? 0 : 1).some((step) => step.startsWith("cd"));
  return line && !goesOn && !severalPrograms.test(command.replaceAll("&&", "")) ? { line, folder, script: serverScripts.find((script) => script === wanted) } : undefined;
}

/** Whether such a script has become a server, which never ends by itself: others, called the same, print something and are done. */
export async function turnsIntoServer(folder: string, script: { readOutput: () => string; ended: Promise<unknown> }): Promise<boolean> {
  let hasEnded = false;
  void script.ended.then(() => (hasEnded = true));
  while (!hasEnded) {
    const address = findServerAddress(script.readOutput());
    // Another project's may have the port that this one names.
    if (address && (await isListening(new URL(address))) && (await isServedFrom(folder, Number(new URL(address).port))) !== false) return !hasEnded;
    await pause(lookEveryMs);
  }
  return false;
}

/** The address of a program that only goes on to answer others, whatever it is called; undefined once it has ended. */
export async function addressOnceServing(
  { pid, ended }: Pick<RunningServer, "pid" | "ended">, readOutput: () => string, { aloneMs, besideOthersMs } = usualQuiet,
): Promise<string | undefined> {
  let hasEnded = false;
  void ended.then(() => (hasEnded = true));
  let output = readOutput();
  for (let quietSince = performance.now(); !hasEnded && pid; await Promise.race([ended, pause(lookEveryMs)])) {
    const before = output;
    output = readOutput();
    if (output !== before) quietSince = performance.now();
    const quietMs = performance.now() - quietSince;
    if (quietMs < aloneMs) continue;
    const { ports, areAlone } = await listenersIn(pid);
    if (ports.length === 0 || hasEnded || (!areAlone && quietMs < besideOthersMs)) continue;
    const named = findServerAddress(output);
    return named && ports.includes(Number(new URL(named).port)) ? named : `http://localhost:${Math.min(...ports)}/`;
  }
  return undefined;
}

export function quietOfServer(line: string): typeof usualQuiet {
  return howPagesRenew(line) === "start" ? usualQuiet : knownServer;
}
