import { spawnSync } from "node:child_process";
import { closeSync, constants, openSync } from "node:fs";

/** On macOS, for `open`: node has no name for it. */
const lockAtOnce = 0x20;

/**
 * Locks a folder for this process. The system itself holds that until the process ends, however it does, and nobody can
 * delete it. Gives back what ends it; null when another process has the folder. Where the system has no such lock, everybody gets it.
 */
export function lockWithSystem(folder: string): (() => void) | null {
  if (process.platform === "win32") return () => {};
  try {
    const isMac = process.platform === "darwin";
    const handle = openSync(folder, isMac ? constants.O_RDONLY | constants.O_NONBLOCK | lockAtOnce : "r");
    // The lock belongs to the open folder, which the program only borrows.
    const isTaken = !isMac && spawnSync("flock", ["-x", "-n", "3"], { stdio: ["ignore", "ignore", "ignore", handle] }).status === 1;
    if (isTaken) closeSync(handle);
    return isTaken ? null : () => closeSync(handle);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EAGAIN" ? null : () => {};
  }
}
