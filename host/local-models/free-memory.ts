import { execFile } from "node:child_process";
import { freemem } from "node:os";
import { promisify } from "node:util";

/** In bytes: what programs could still take. A Mac counts only unused pages as free, though it gives up cached ones at once. */
export async function freeMemory(): Promise<number> {
  if (process.platform !== "darwin") return freemem();
  try {
    const { stdout } = await promisify(execFile)("vm_stat", { timeout: 5000 });
    return readPageCounts(stdout) ?? freemem();
  } catch {
    return freemem();
  }
}

/** Of the text that `vm_stat` prints. */
export function readPageCounts(report: string): number | undefined {
  const pageSize = Number(/page size of (\d+) bytes/.exec(report)?.[1]);
  const pages = ["free", "inactive", "speculative"].map((kind) => Number(new RegExp(`^Pages ${kind}:\\s+(\\d+)`, "m").exec(report)?.[1]));
  const bytes = pageSize * pages.reduce((sum, count) => sum + count, 0);
  return Number.isNaN(bytes) ? undefined : bytes;
}
