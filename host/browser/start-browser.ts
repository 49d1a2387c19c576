import { readlink, rm } from "node:fs/promises";
import { hostname } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { BrowserProcess, SilentBrowserError, type BrowserOptions } from "./browser-process.ts";

/** Without windows, a browser refuses a profile in use; with them, it hands over to the other browser and ends well. */
const profileInUseExitCodes = new Set<number | null>([21, 0]);
/** A browser ends by itself soon after the host that started it was killed. */
const earlierBrowserPatienceMs = 8000;

/** Rejects with a reason for the owner. */
export async function startBrowser(options: BrowserOptions): Promise<BrowserProcess> {
  const deadline = performance.now() + earlierBrowserPatienceMs;
  for (let isLastTry = false; ; isLastTry = performance.now() > deadline) {
    // It would open the pages of the last time again, beside those that the studio opens.
    await rm(join(options.profileFolder, "Default", "Sessions"), { recursive: true, force: true });
    const process = new BrowserProcess(options);
    const hasStarted = await process.expectAnswer(process.browser.send("Browser.getVersion")).then(() => true, passOverEnd);
    if (hasStarted) return process;
    if (!profileInUseExitCodes.has(await process.expectAnswer(process.ended))) throw new Error(`The browser ${options.executable} does not start.`);
    const holder = await waitForFreeProfile(options.profileFolder, deadline);
    if (!holder && !isLastTry) continue;
    const other = holder ? `Another browser (process ${holder})` : "Another browser";
    throw new Error(`${other} uses the profile ${options.profileFolder}. Close it, then open the page again.`);
  }
}

function passOverEnd(error: unknown): false {
  if (error instanceof SilentBrowserError) throw error;
  return false;
}

/** Answers the process that still holds the profile at the deadline, or null. */
async function waitForFreeProfile(profileFolder: string, deadline: number): Promise<number | null> {
  const lock = join(profileFolder, "SingletonLock");
  const [, machine, id] = /^(.*)-(\d+)$/.exec(await readlink(lock).catch(() => "")) ?? [];
  const isHeld = () => id !== undefined && isRunning(Number(id));
  do await sleep(100);
  while (isHeld() && performance.now() < deadline);
  // Under another name of the machine, the number may be any program's by now.
  if (isHeld() && machine === hostname()) return Number(id);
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
