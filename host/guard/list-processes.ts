import { execFile } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { promisify } from "node:util";

export interface RunningProcess {
  pid: number;
  parent: number;
  name: string;
  /** How much processor time it has had so far. */
  busyMs: number;
}

const ticksInSecond = 100;

/** Nothing on Windows, where that would take a program of its own each time. */
export async function listProcesses(): Promise<RunningProcess[]> {
  if (process.platform === "linux") return readdirSync("/proc").flatMap((name) => (/^\d/.test(name) ? readStatus(name) : []));
  if (process.platform === "win32") return [];
  const { stdout } = await promisify(execFile)("ps", ["-axo", "pid=,ppid=,time=,comm="], { maxBuffer: 10_000_000, env: { ...process.env, LC_ALL: "C" } })
    .catch(() => ({ stdout: "" }));
  return readPsLines(stdout);
}

function readStatus(pid: string): RunningProcess[] {
  try {
    const text = readFileSync(`/proc/${pid}/stat`, "latin1");
    // The name can hold anything, also brackets and blanks.
    const end = text.lastIndexOf(")");
    const fields = text.slice(end + 2).split(" ");
    const [parent, user, system] = [fields[1], fields[11], fields[12]].map(Number) as [number, number, number];
    return [{ pid: Number(pid), parent, name: text.slice(text.indexOf("(") + 1, end), busyMs: ((user + system) * 1000) / ticksInSecond }];
  } catch {
    // It has ended meanwhile.
    return [];
  }
}

/** "  812     1 1-02:03:04 /usr/bin/node", and "3:04.56" on a Mac. */
export function readPsLines(text: string): RunningProcess[] {
  return [...text.matchAll(/^\s*(\d+)\s+(\d+)\s+(?:(\d+)-)?([\d:.]+)\s+(.+)$/gm)].map(([, pid, parent, days = 0, time = "", command = ""]) => {
    const seconds = time.split(":").reduce((sum, part) => sum * 60 + Number(part), 0) + Number(days) * 86_400;
    return { pid: Number(pid), parent: Number(parent), name: command.slice(command.lastIndexOf("/") + 1), busyMs: Math.round(seconds * 1000) };
  });
}
