import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { findProgram } from "../programs/find-program.ts";

export interface Neighbor extends Record<string, unknown> {
  ip: string;
  mac: string;
}

/** The devices that this machine has lately spoken with in its own network. Null where the system doesn't tell. */
export async function listNeighbors(): Promise<Neighbor[] | null> {
  const table = process.platform === "linux" ? await readFile("/proc/net/arp", "utf8").catch(() => null) : await runArp();
  return table === null ? null : readNeighbors(table);
}

/** Reads the table as Linux keeps it, and as `arp -a` prints it on macOS and Windows. */
export function readNeighbors(table: string): Neighbor[] {
  const entry = /(\d+(?:\.\d+){3})\)?\s+(?:at\s+|0x\w+\s+0x\w+\s+)?([\da-f]{1,2}(?:[:-][\da-f]{1,2}){5})\b/gi;
  return [...table.matchAll(entry)].flatMap(([, ip = "", address = ""]) => {
    const mac = address.toLowerCase().split(/[:-]/).map((part) => part.padStart(2, "0")).join(":");
    // Unanswered questions, and the address that means everybody.
    return /^(?:00:00:00:00:00:00|ff:ff:ff:ff:ff:ff)$/.test(mac) ? [] : [{ ip, mac }];
  });
}

function runArp(): Promise<string | null> {
  const program = findProgram(["arp"], ["/usr/sbin/arp", join(process.env["SystemRoot"] ?? "C:\\Windows", "System32", "arp.exe")]);
  return new Promise((resolve) => {
    if (!program) return resolve(null);
    execFile(program, ["-a"], { timeout: 10_000, windowsHide: true }, (error, output) => resolve(error && !output ? null : output));
  });
}
