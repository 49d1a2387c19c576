import { execFile } from "node:child_process";
import { readdirSync, readFileSync, readlinkSync, realpathSync } from "node:fs";
import { tmpdir } from "node:os";
import { sep } from "node:path";
import { promisify } from "node:util";

/** On a Mac, the usual names only lead there. */
const temporaryFolders = [...new Set([tmpdir(), realpathSync(tmpdir()), "/tmp", "/private/tmp", "/var/tmp", "/private/var/tmp", "/dev/shm"])];

/** "" where the program fails. */
export async function outputOf(program: string, args: readonly string[]): Promise<string> {
  const options = { maxBuffer: 10_000_000, timeout: 10_000, windowsHide: true, env: { ...process.env, LC_ALL: "C" } };
  const { stdout } = await promisify(execFile)(program, args, options).catch(() => ({ stdout: "" }));
  return stdout;
}

/** The program file of a process; "" for one of another user. An update may have replaced it, and the process goes on with the old one. */
export function programOf(pid: number): string {
  try {
    return readlinkSync(`/proc/${pid}/exe`).replace(/ \(deleted\)$/, "");
  } catch {
    return "";
  }
}

/** A program that was installed doesn't run from there; some that are one single file mount themselves there. */
export function isInTemporaryFolder(path: string): boolean {
  return temporaryFolders.some((folder) => path.startsWith(`${folder}${sep}`)) && !mountedFolders().some((folder) => path.startsWith(`${folder}/`));
}

function mountedFolders(): string[] {
  const folders = readText("/proc/self/mounts").split("\n").map((line) => line.split(" ")[1] ?? "");
  return folders.filter((folder) => temporaryFolders.some((temporary) => folder.startsWith(`${temporary}/`)));
}

/** Those of the processes to which other computers can connect. */
export async function findReachable(pids: readonly number[]): Promise<ReadonlySet<number>> {
  if (pids.length === 0) return new Set();
  if (process.platform === "linux") return new Set(pids.filter(isReachable));
  const open = process.platform === "win32" ? readNetstat(await outputOf("netstat", ["-ano"])) : readLsof(await outputOf("lsof", ["-nP", "-iTCP", "-sTCP:LISTEN", "-Fpn"]));
  return new Set(pids.filter((pid) => open.has(pid)));
}

const ownAddress = /^(?:127\.[\d.]+|\[::1\]|\[::ffff:127\.[\d.]+\]|localhost):/i;

/** "  TCP    0.0.0.0:445    0.0.0.0:0    LISTENING    4": the word for it is in the language of the system. */
export function readNetstat(text: string): ReadonlySet<number> {
  const waiting = [...text.matchAll(/^\s*TCP\s+(\S+)\s+(?:0\.0\.0\.0|\[::\]):0\s.*?(\d+)\s*$/gm)];
  return new Set(waiting.flatMap(([, address = "", pid]) => (ownAddress.test(address) ? [] : [Number(pid)])));
}

/** "p812", and below it "n*:8080" for each place where the process waits. */
export function readLsof(text: string): ReadonlySet<number> {
  const open = new Set<number>();
  let pid = 0;
  for (const line of text.split("\n")) {
    if (line.startsWith("p")) pid = Number(line.slice(1));
    else if (line.startsWith("n") && !ownAddress.test(line.slice(1))) open.add(pid);
  }
  return open;
}

function isReachable(pid: number): boolean {
  const sockets = new Set([...openSockets(`/proc/${pid}/net/tcp`), ...openSockets(`/proc/${pid}/net/tcp6`)]);
  if (sockets.size === 0) return false;
  try {
    return readdirSync(`/proc/${pid}/fd`).some((file) => sockets.has(/^socket:\[(\d+)\]$/.exec(linkAt(`/proc/${pid}/fd/${file}`))?.[1] ?? ""));
  } catch {
    return false;
  }
}

const listening = "0A";
/** 127.x.x.x, ::1 and the first of them in the long form, as the system writes them. */
const loopback = /^(?:[\dA-F]{6}7F|0{24}01000000|0{16}FFFF0000[\dA-F]{6}7F):/;

/** The numbers of the sockets that wait for connections from elsewhere. */
function openSockets(table: string): string[] {
  return readText(table).split("\n").flatMap((line) => {
    const [, address = "", , state, , , , , , inode = ""] = line.trim().split(/\s+/);
    return state === listening && !loopback.test(address) ? inode : [];
  });
}

function readText(path: string): string {
  try {
    return readFileSync(path, "latin1");
  } catch {
    return "";
  }
}

function linkAt(path: string): string {
  try {
    return readlinkSync(path);
  } catch {
    return "";
  }
}
