import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, rmdirSync, watch, writeFileSync } from "node:fs";
import { join } from "node:path";
import { lockWithSystem } from "./system-lock.ts";

const attempts = 20;
const lockName = "host.lock";
/** Whoever deletes the whole folder is through with it by then. */
const placeAgainMs = 150;

/** Whether a host is at work there, or was killed at it. */
export function isLocked(folder: string): boolean {
  return existsSync(join(folder, lockName));
}

/** Makes this process the only host of a folder and gives back what ends that. Throws when another host has it. */
export function lockFolder(folder: string): () => void {
  let clear = placeLock(folder);
  // Somebody may have deleted the other host's lock.
  const unlock = lockWithSystem(folder);
  if (!unlock) {
    clear();
    throw refusal("Another studio", folder);
  }
  const endWatch = watchLock(folder, () => (clear = placeLock(folder)));
  return () => {
    endWatch();
    unlock();
    clear();
  };
}

/** Not every system has a lock that nobody can delete: this one is placed anew. */
function watchLock(folder: string, placeAgain: () => void): () => void {
  let timer: NodeJS.Timeout | undefined;
  const look = () => {
    if (!existsSync(folder) || existsSync(join(folder, lockName))) return;
    try {
      placeAgain();
    } catch (error) {
      console.error("[DaraVor Host] The data folder's lock was deleted.", error);
    }
  };
  try {
    const watcher = watch(folder, { persistent: false }, (_event, name) => {
      if (name !== lockName) return;
      clearTimeout(timer);
      timer = setTimeout(look, placeAgainMs).unref();
    });
    watcher.on("error", () => {});
    return () => {
      clearTimeout(timer);
      watcher.close();
    };
  } catch {
    return () => {};
  }
}

/**
 * The lock is a folder with one file, named after the process that holds it. A folder that isn't empty can't be
 * replaced by a rename, so one of two starting hosts wins; and who clears a dead host's lock removes a file of that
 * host's name, never the lock of a host that was quicker.
 */
function placeLock(folder: string): () => void {
  const lock = join(folder, lockName);
  const ownName = nameOfRun(process.pid);
  const prepared = join(folder, `${lockName}-${ownName}`);
  mkdirSync(prepared, { recursive: true });
  writeFileSync(join(prepared, ownName), "");
  let failure: unknown;
  for (let attempt = 0; attempt < attempts; attempt += 1) {
    try {
      renameSync(prepared, lock);
      return () => clearLock(lock, ownName);
    } catch (error) {
      failure = error;
    }
    const holder = holderOf(lock);
    if (holder && isRunning(holder)) {
      failure = refusal(`Another studio (process ${parseInt(holder, 10)})`, folder);
      break;
    }
    clearLock(lock, holder);
  }
  rmSync(prepared, { recursive: true, force: true });
  throw failure;
}

function refusal(other: string, folder: string): Error {
  return new Error(`${other} uses ${folder}. End it, or choose another folder with DARAVOR_HOME.`);
}

function holderOf(lock: string): string | undefined {
  try {
    return readdirSync(lock)[0];
  } catch {
    return undefined;
  }
}

function clearLock(lock: string, holder: string | undefined): void {
  if (holder) rmSync(join(lock, holder), { force: true });
  try {
    rmdirSync(lock);
  } catch {
    // Another host has taken it meanwhile.
  }
}

export function nameOfRun(pid: number): string {
  return `${pid}-${startOf(pid)}`;
}

/** Whether the same run of the process still goes on; its id alone may belong to another program by now. */
export function isRunning(holder: string): boolean {
  const [pid = "", ...start] = holder.split("-");
  return /^\d+$/.test(pid) && startOf(Number(pid)) === start.join("-");
}

/** Tells one run under a process id from the next; null when nothing runs under it. */
function startOf(pid: number): string | null {
  try {
    if (process.platform === "linux") {
      const status = readFileSync(`/proc/${pid}/stat`, "latin1");
      const fields = status.slice(status.lastIndexOf(")") + 2).split(" ");
      const isEnded = fields[0] === "Z" || fields[0] === "X";
      return isEnded ? null : (fields[19] ?? null);
    }
    const [command, args] = process.platform === "win32"
      ? ["tasklist", ["/FI", `PID eq ${pid}`, "/FO", "CSV", "/NH"]] as const
      : ["ps", ["-o", "lstart=", "-p", String(pid)]] as const;
    const output = execFileSync(command, args, { encoding: "utf8", env: { ...process.env, TZ: "UTC", LC_ALL: "C" } });
    // Windows gives no start time here, but the program's name.
    const start = process.platform === "win32" ? /^"([^"]+)"/.exec(output)?.[1] : output;
    return start?.trim().replace(/\W+/g, "_") || null;
  } catch {
    return null;
  }
}
