/*
 * Answers questions about listening TCP ports by asking the operating system: which are taken,
 * whether the program behind one runs in a given folder, and which belong to a process group. On
 * Linux a port leads to a socket name in the kernel's tables, and that name to the programs under
 * /proc that hold it open. On macOS lsof and ps tell the same. Other platforms give null or an
 * empty result. A program that ends while it is looked at counts as holding nothing, and no state
 * is kept between calls.
 */
import { execFile } from "node:child_process";
import { readdir, readFile, readlink } from "node:fs/promises";
import { sep } from "node:path";
import { promisify } from "node:util";

const run = promisify(execFile);
/**
 * The state column of Linux's TCP tables is hexadecimal, and a listening socket has this value
 * there.
 */
const listening = "0A";

/** Whether the program that answers at a port of this computer runs in the folder. Null where nobody can tell. */
export async function isServedFrom(folder: string, port: number): Promise<boolean | null> {
  const places = await (process.platform === "linux" ? placesOnLinux(port) : process.platform === "darwin" ? placesOnMac(port) : []);
  // The separator on both sides makes the folder itself match, but not a neighbour whose name
  // merely begins alike: /a/studio-old/ doesn't start with /a/studio/.
  return places.length === 0 ? null : places.some((place) => `${place}${sep}`.startsWith(`${folder}${sep}`));
}

/** The ports of this computer at which programs answer, other users' as well. Null where nobody can tell. */
export async function portsInUse(): Promise<ReadonlySet<number> | null> {
  if (process.platform === "linux") return new Set((await listenersOnLinux()).map(({ port }) => port));
  if (process.platform !== "darwin") return null;
  const { stdout } = await run("lsof", ["-nP", "-iTCP", "-sTCP:LISTEN", "-Fn"]).catch(() => ({ stdout: "" }));
  return new Set(Array.from(stdout.matchAll(/^n.*:(\d+)$/gm), ([, port]) => Number(port)));
}

interface Listeners {
  ports: readonly number[];
  /** Each program that has started no other one listens: nothing works beside the servers. */
  areAlone: boolean;
}

interface GroupMember {
  id: number;
  parent: number;
  ports: readonly number[];
}

/** The ports at which the programs of a process group answer. None where nobody can tell. */
export async function listenersIn(group: number): Promise<Listeners> {
  const members = await (process.platform === "linux" ? membersOnLinux(group) : process.platform === "darwin" ? membersOnMac(group) : []);
  const parents = new Set(members.map(({ parent }) => parent));
  // A program without a port is excused when it is some member's parent. With 10 as the parent of
  // 11, and 11 listening, areAlone is true; a childless 12 without a port makes it false. An empty
  // group gives no ports and true.
  return { ports: members.flatMap(({ ports }) => ports), areAlone: members.every(({ id, ports }) => parents.has(id) || ports.length > 0) };
}

async function membersOnLinux(group: number): Promise<GroupMember[]> {
  const listeners = await listenersOnLinux();
  const members = await Promise.all((await readdir("/proc")).filter((name) => /^\d+$/.test(name)).map(async (id) => {
    // Before these stands the program's name, which may hold anything.
    const [, parent, leader] = (await readFile(`/proc/${id}/stat`, "utf8").catch(() => "")).split(") ").at(-1)?.split(" ") ?? [];
    // After the name come the state, the parent and the group. A program that has ended meanwhile
    // was read as "", so its leader becomes NaN here, which equals no group.
    if (Number(leader) !== group) return [];
    const sockets = await openFilesOf(id);
    return [{ id: Number(id), parent: Number(parent), ports: listeners.filter(({ socket }) => sockets.includes(socket)).map(({ port }) => port) }];
  }));
  return members.flat();
}

async function membersOnMac(group: number): Promise<GroupMember[]> {
  const [programs, sockets] = await Promise.all([
    run("ps", ["-A", "-o", "pid=,ppid=,pgid="]), run("lsof", ["-nP", "-a", "-g", String(group), "-iTCP", "-sTCP:LISTEN", "-Fn"]),
  ].map((listed) => listed.then(({ stdout }) => stdout, () => "")));
  // lsof starts each program's block with a "p" line, and the piece before the first is dropped.
  // From "412", "f20", "n*:5173" on separate lines, parseInt stops at the line's end and gives
  // 412, with port 5173.
  const ports = new Map((sockets ?? "").split(/^p/m).slice(1).map((one) => [Number.parseInt(one, 10), Array.from(one.matchAll(/^n.*:(\d+)$/gm), ([, port]) => Number(port))]));
  const rows = (programs ?? "").trim().split("\n").map((row) => row.trim().split(/\s+/).map(Number));
  return rows.flatMap(([id = 0, parent = 0, leader]) => (leader === group ? [{ id, parent, ports: ports.get(id) ?? [] }] : []));
}

/** Other users' programs can't be looked at. */
async function openFilesOf(id: string): Promise<string[]> {
  const open = await readdir(`/proc/${id}/fd`).catch(() => []);
  return Promise.all(open.map((name) => readlink(`/proc/${id}/fd/${name}`).catch(() => "")));
}

async function listenersOnLinux(): Promise<{ port: number; socket: string }[]> {
  const tables = await Promise.all(["tcp", "tcp6"].map((name) => readFile(`/proc/net/${name}`, "utf8").catch(() => "")));
  const rows = tables.flatMap((table) => table.split("\n").slice(1).map((row) => row.trim().split(/\s+/)));
  // The local address is hexadecimal, so 0100007F:1F90 gives port 8080. The tenth column is the
  // socket's inode, written here just as the links in /proc/<id>/fd name it, so that both can be
  // compared as text.
  return rows.filter(([, , , state]) => state === listening).map((row) => ({ port: Number.parseInt(row[1]?.split(":")[1] ?? "", 16), socket: `socket:[${row[9]}]` }));
}

async function placesOnLinux(port: number): Promise<string[]> {
  const sockets = new Set((await listenersOnLinux()).filter((listener) => listener.port === port).map(({ socket }) => socket));
  if (sockets.size === 0) return [];
  const programs = (await readdir("/proc")).filter((name) => /^\d+$/.test(name));
  const places = await Promise.all(programs.map(async (id) => {
    return (await openFilesOf(id)).some((file) => sockets.has(file)) ? readlink(`/proc/${id}/cwd`).catch(() => "") : "";
  }));
  return places.filter(Boolean);
}

async function placesOnMac(port: number): Promise<string[]> {
  const { stdout: ids } = await run("lsof", ["-nP", `-iTCP:${port}`, "-sTCP:LISTEN", "-t"]).catch(() => ({ stdout: "" }));
  const list = ids.trim().split("\n").filter(Boolean).join(",");
  // With "-a" lsof joins the conditions; otherwise it would list whatever meets either of them.
  // Without a listener there is no id to ask for, and the second call is left out.
  const { stdout } = list ? await run("lsof", ["-a", "-p", list, "-d", "cwd", "-Fn"]).catch(() => ({ stdout: "" })) : { stdout: "" };
  return Array.from(stdout.matchAll(/^n(.+)$/gm), ([, place = ""]) => place);
}
