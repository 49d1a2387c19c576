import { readlink, rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { BrowserProcess, type BrowserOptions } from "./browser-process.ts";

const profileInUseExitCode = 21;
/** A browser ends by itself soon after the host that started it was killed. */
const patienceMs = 8000;

/** Rejects with a reason for the owner. */
export async function startBrowser(options: BrowserOptions): Promise<BrowserProcess> {
  const deadline = Date.now() + patienceMs;
  for (;;) {
    const process = new BrowserProcess(options);
    const hasStarted = await process.browser.send("Browser.getVersion").then(() => true, () => false);
    if (hasStarted) return process;
    if (await process.ended !== profileInUseExitCode) throw new Error(`The browser ${options.executable} does not start.`);
    const holder = await waitForFreeProfile(options.profileFolder, deadline);
    if (holder) throw new Error(`Process ${holder} still uses the browser profile ${options.profileFolder}. End it, then open the page again.`);
    if (Date.now() > deadline) throw new Error(`Another browser uses the profile ${options.profileFolder}. Close it, then open the page again.`);
  }
}

/** Answers the process that still holds the profile at the deadline, or null. */
async function waitForFreeProfile(profileFolder: string, deadline: number): Promise<number | null> {
  const lock = join(profileFolder, "SingletonLock");
  // It points to "<name of the machine>-<process>".
  const holder = Number(/\d+$/.exec(await readlink(lock).catch(() => ""))?.[0] ?? 0);
  while (holder && isRunning(holder)) {
    if (Date.now() > deadline) return holder;
    await sleep(100);
  }
  // Otherwise the browser respects the lock for ever when the machine has got another name since.
  await rm(lock, { force: true });
  return null;
}

function isRunning(processId: number): boolean {
  try {
    process.kill(processId, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}
