import { execFile } from "node:child_process";

/** A program that can run models, as it describes itself. */
export interface EngineProgram {
  path: string;
  version: string | null;
  /** The graphics processors that it can use. */
  devices: string[];
  hasCuda: boolean;
  hasVulkan: boolean;
  /** It can keep the experts of a sparse model in system memory. */
  hasCpuMoeFlag: boolean;
}

const longestAnswerMs = 30_000;

/** Null for a file that doesn't run here. */
export async function inspectEngine(path: string): Promise<EngineProgram | null> {
  const version = await answerOf(path, "--version");
  if (version === null) return null;
  const [help, listing] = await Promise.all([answerOf(path, "--help"), answerOf(path, "--list-devices")]);
  const devices = [...(listing ?? "").matchAll(/^\s+([A-Za-z]+)\d*: (.+?)(?: \(\d+ MiB.*)?$/gm)];
  const drivenBy = (library: string) => devices.some(([, name]) => name === library);
  return {
    path,
    version: /version: (\S+)/.exec(version)?.[1] ?? null,
    devices: devices.map(([, , name = ""]) => name),
    hasCuda: drivenBy("CUDA"),
    hasVulkan: drivenBy("Vulkan"),
    hasCpuMoeFlag: /--cpu-moe\b/.test(help ?? ""),
  };
}

function answerOf(path: string, question: string): Promise<string | null> {
  return new Promise((resolve) => {
    execFile(path, [question], { timeout: longestAnswerMs, windowsHide: true }, (error, stdout, stderr) => {
      resolve(error ? null : `${stdout}\n${stderr}`);
    });
  });
}
