import { execFile } from "node:child_process";
import { readdir, readFile, readlink } from "node:fs/promises";
import { sep } from "node:path";
import { promisify } from "node:util";

const run = promisify(execFile);
const listening = "0A";

/** Whether the program that answers at a port of this computer runs in the folder. Null where nobody can tell. */
export async function isServedFrom(folder: string, port: number): Promise<boolean | null> {
  const places = await (process.platform === "linux" ? placesOnLinux(port) : process.platform === "darwin" ? placesOnMac(port) : []);
  return places.length === 0 ? null : places.some((place) => `${place}${sep}`.startsWith(`${folder}${sep}`));
}

/** The ports of this computer at which programs answer, other users' as well. Null where nobody can tell. */
export async function portsInUse(): Promise<ReadonlySet<number> | null> {
  if (process.platform === "linux") return new Set((await listenersOnLinux()).map(({ port }) => port));
  if (process.platform !== "darwin") return null;
  const { stdout } = await run("lsof", ["-nP", "-iTCP", "-sTCP:LISTEN", "-Fn"]).catch(() => ({ stdout: "" }));
  return new Set(Array.from(stdout.matchAll(/^n.*:(\d+)$/gm), ([, port]) => Number(port)));
}

async function listenersOnLinux(): Promise<{ port: number; socket: string }[]> {
  const tables = await Promise.all(["tcp", "tcp6"].map((name) => readFile(`/proc/net/${name}`, "utf8").catch(() => "")));
  const rows = tables.flatMap((table) => table.split("\n").slice(1).map((row) => row.trim().split(/\s+/)));
  return rows.filter(([, , , state]) => state === listening).map((row) => ({ port: Number.parseInt(row[1]?.split(":")[1] ?? "", 16), socket: `socket:[${row[9]}]` }));
}

async function placesOnLinux(port: number): Promise<string[]> {
  const sockets = new Set((await listenersOnLinux()).filter((listener) => listener.port === port).map(({ socket }) => socket));
  if (sockets.size === 0) return [];
  const programs = (await readdir("/proc")).filter((name) => /^\d+$/.test(name));
  const places = await Promise.all(programs.map(async (id) => {
    // Other users' programs can't be looked at.
    const open = await readdir(`/proc/${id}/fd`).catch(() => []);
    const links = await Promise.all(open.map((name) => readlink(`/proc/${id}/fd/${name}`).catch(() => "")));
    return links.some((link) => sockets.has(link)) ? readlink(`/proc/${id}/cwd`).catch(() => "") : "";
  }));
  return places.filter(Boolean);
}

async function placesOnMac(port: number): Promise<string[]> {
  const { stdout: ids } = await run("lsof", ["-nP", `-iTCP:${port}`, "-sTCP:LISTEN", "-t"]).catch(() => ({ stdout: "" }));
  const list = ids.trim().split("\n").filter(Boolean).join(",");
  const { stdout } = list ? await run("lsof", ["-a", "-p", list, "-d", "cwd", "-Fn"]).catch(() => ({ stdout: "" })) : { stdout: "" };
  return Array.from(stdout.matchAll(/^n(.+)$/gm), ([, place = ""]) => place);
}
