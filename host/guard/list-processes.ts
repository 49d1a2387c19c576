import { readdirSync, readFileSync } from "node:fs";
import { outputOf, programOf } from "./find-exposed.ts";

export interface RunningProcess {
  pid: number;
  parent: number;
  name: string;
  /** Its program's file; "" where the system doesn't tell. */
  path: string;
  /** How much processor time it has had so far. */
  busyMs: number;
  memoryMb: number;
}

const ticksInSecond = 100;
/** `tasklist` knows neither who has started a process nor where its program lies. */
const listOnWindows = `[Console]::OutputEncoding = [Text.Encoding]::UTF8
Get-CimInstance Win32_Process | ForEach-Object {
  "{0} {1} {2} {3} {4}" -f $_.ProcessId, $_.ParentProcessId, $_.WorkingSetSize, ($_.KernelModeTime + $_.UserModeTime), $(if ($_.ExecutablePath) { $_.ExecutablePath } else { $_.Name })
}`;

/** Nothing where the system doesn't answer. */
export async function listProcesses(): Promise<RunningProcess[]> {
  if (process.platform === "linux") return readdirSync("/proc").flatMap((name) => (/^\d/.test(name) ? readStatus(name) : []));
  if (process.platform === "win32") return readWindowsLines(await outputOf("powershell", ["-NoProfile", "-NonInteractive", "-EncodedCommand", Buffer.from(listOnWindows, "utf16le").toString("base64")]));
  return readPsLines(await outputOf("ps", ["-axo", "pid=,ppid=,rss=,time=,comm="]));
}

function readStatus(pid: string): RunningProcess[] {
  try {
    const text = readFileSync(`/proc/${pid}/stat`, "latin1");
    // The name can hold anything, also brackets and blanks.
    const end = text.lastIndexOf(")");
    const fields = text.slice(end + 2).split(" ");
    const [parent, user, system] = [fields[1], fields[11], fields[12]].map(Number) as [number, number, number];
    const memoryMb = Math.round(Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, "latin1"))?.[1] ?? 0) / 1024);
    return [{ pid: Number(pid), parent, name: text.slice(text.indexOf("(") + 1, end), path: programOf(Number(pid)), busyMs: ((user + system) * 1000) / ticksInSecond, memoryMb }];
  } catch {
    // It has ended meanwhile.
    return [];
  }
}

/** "  812     1  20480 1-02:03:04 /usr/bin/node", and "3:04.56" on a Mac. */
export function readPsLines(text: string): RunningProcess[] {
  return [...text.matchAll(/^\s*(\d+)\s+(\d+)\s+(\d+)\s+(?:(\d+)-)?([\d:.]+)\s+(.+)$/gm)].map(([, pid, parent, kilobytes, days = 0, time = "", command = ""]) => {
    const seconds = time.split(":").reduce((sum, part) => sum * 60 + Number(part), 0) + Number(days) * 86_400;
    return { pid: Number(pid), parent: Number(parent), ...placeOf(command), busyMs: Math.round(seconds * 1000), memoryMb: Math.round(Number(kilobytes) / 1024) };
  });
}

/** "4711 812 52428800 156250000 C:\Program Files\Tea\tea.exe": Windows counts time in ten millionths of a second. */
export function readWindowsLines(text: string): RunningProcess[] {
  const lines = [...text.matchAll(/^(\d+) (\d+) (\d+) (\d+) (.+?)\r?$/gm)].map(([, pid, parent, bytes, time, command = ""]) => ({
    pid: Number(pid), parent: Number(parent), ...placeOf(command), busyMs: Math.round(Number(time) / 10_000), memoryMb: Math.round(Number(bytes) / 1024 ** 2),
  }));
  // The first is no program: its time is that in which nothing has run.
  return lines.filter(({ pid }) => pid !== 0);
}

function placeOf(command: string): Pick<RunningProcess, "name" | "path"> {
  const name = command.slice(Math.max(command.lastIndexOf("/"), command.lastIndexOf("\\")) + 1);
  return { name, path: name === command ? "" : command };
}
