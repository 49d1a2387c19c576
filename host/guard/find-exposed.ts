import { readdirSync, readFileSync, readlinkSync } from "node:fs";
import { tmpdir } from "node:os";

const temporaryFolders = [...new Set([tmpdir(), "/tmp", "/var/tmp", "/dev/shm"])];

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
  return temporaryFolders.some((folder) => path.startsWith(`${folder}/`)) && !mountedFolders().some((folder) => path.startsWith(`${folder}/`));
}

function mountedFolders(): string[] {
  const folders = readText("/proc/self/mounts").split("\n").map((line) => line.split(" ")[1] ?? "");
  return folders.filter((folder) => temporaryFolders.some((temporary) => folder.startsWith(`${temporary}/`)));
}

/** Whether other computers can connect to the process. */
export function isReachableFromOutside(pid: number): boolean {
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
