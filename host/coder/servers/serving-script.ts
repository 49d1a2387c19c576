import { setTimeout as pause } from "node:timers/promises";
import { serverScripts } from "#common/projects/server-scripts.ts";
import { isServedFrom } from "../../tester/who-serves.ts";
import { isListening } from "./dev-server.ts";
import { findServerAddress } from "./server-address.ts";

const packageScript = /^(?:npm|pnpm|yarn|bun)(?: run)? ([\w:.-]+)$/;
const plainFolder = /^cd ([\w./-]+)$/;
const lookEveryMs = 300;

export interface ServerScript {
  name: string;
  /** Seen from where the line runs. */
  folder: string;
}

/** The last step of "cd web && npm install && npm run dev"; undefined for a line that does anything else in the end. */
export function serverScriptIn(command: string): ServerScript | undefined {
  const steps = command.split("&&").map((step) => step.trim());
  const [, wanted] = packageScript.exec(steps.pop() ?? "") ?? [];
  const name = serverScripts.find((script) => script === wanted);
  const [, folder = "."] = plainFolder.exec(steps[0] ?? "") ?? [];
  const goesOn = steps.slice(folder === "." ? 0 : 1).some((step) => step.startsWith("cd"));
  return name && !goesOn ? { name, folder } : undefined;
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
