import { execFile } from "node:child_process";
import type { AdapterMtu, MtuProbe, NetworkAdapter } from "#common/operations/network-operations.ts";
import { findProgram } from "../programs/find-program.ts";
import { listAdapters } from "./adapters.ts";

const smallestMtu = 1280;
const largestMtu = 1500;
/** Holds on nearly every path. */
const usualMtu = 1420;
/** What the headers of IP and ICMP take of a packet, and those of IP and TCP. */
const pingHeaders = 28;
const tcpHeaders = 40;

interface Ping {
  adapterName: string;
  mtu: number;
  ok: boolean;
  rttMs: number;
}

/** Sends packets that may not be cut up through every connection, larger and smaller ones, until the limit is found. */
export async function probeMtu(target: string): Promise<MtuProbe> {
  const program = findProgram(["ping"], ["/sbin/ping", "/bin/ping", "C:\\Windows\\System32\\PING.EXE"]);
  if (!program) throw new Error('The program "ping" is missing on this computer. On Linux it comes with the package iputils-ping.');
  const results: Ping[] = [];

  const perAdapterMtu = await Promise.all(listAdapters().map(async (adapter): Promise<AdapterMtu> => {
    const { adapterName, sourceIp, description } = adapter;
    const passes = async (mtu: number) => {
      const ping = { adapterName, mtu, ...(await sendPing(program, target, adapter, mtu)) };
      results.push(ping);
      return ping;
    };
    const first = await passes(smallestMtu);
    let passing = smallestMtu;
    let tooLarge = largestMtu + 1;
    while (first.ok && passing + 1 < tooLarge) {
      // Most paths take the largest, and then one question is enough.
      const tried = tooLarge > largestMtu ? largestMtu : Math.floor((passing + tooLarge) / 2);
      if ((await passes(tried)).ok) passing = tried;
      else tooLarge = tried;
    }
    const optimalMtu = first.ok ? passing : usualMtu;
    return {
      adapterName, sourceIp, description, optimalMtu, optimalMss: optimalMtu - tcpHeaders, reachable: first.ok, rttMs: first.rttMs,
    };
  }));

  const reached = perAdapterMtu.filter(({ reachable }) => reachable).map(({ optimalMtu }) => optimalMtu);
  return { optimalMtu: reached.length > 0 ? Math.min(...reached) : usualMtu, perAdapterMtu, results, engine: "system-ping" };
}

function sendPing(program: string, target: string, adapter: NetworkAdapter, mtu: number): Promise<{ ok: boolean; rttMs: number }> {
  const args = pingArguments(process.platform, target, adapter, mtu - pingHeaders);
  return new Promise((resolve) => {
    execFile(program, args, { timeout: 3000, windowsHide: true }, (_error, output) => resolve(readPing(output)));
  });
}

export function pingArguments(
  platform: NodeJS.Platform,
  target: string,
  { adapterName, sourceIp }: Pick<NetworkAdapter, "adapterName" | "sourceIp">,
  size: number,
): string[] {
  if (platform === "win32") return ["-4", "-n", "1", "-w", "1000", "-f", "-l", String(size), "-S", sourceIp, target];
  if (platform === "darwin") return ["-n", "-c", "1", "-t", "1", "-D", "-s", String(size), "-S", sourceIp, target];
  return ["-4", "-n", "-c", "1", "-W", "1", "-M", "do", "-s", String(size), "-I", adapterName, target];
}

/** Only a true answer names its time to live; Windows also ends well when a router says "unreachable". */
export function readPing(output: string): { ok: boolean; rttMs: number } {
  const answer = /^.*\bttl=.*$/im.exec(output)?.[0] ?? "";
  return { ok: answer !== "", rttMs: Math.round(Number(/[=<]\s*([\d.]+)\s*ms/i.exec(answer)?.[1] ?? 0)) };
}
