import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";

const betweenLooksMs = 2500;
/** On a busy machine, too, whoever computes gets his turn by then. */
const longestStillMs = 10_000;
/** Nobody waits longer for a sentence, however much is computed. */
const longestWorkMs = 5 * 60_000;

/** For a program that should be computing: tells once when it stands still, or comes to no end. Gives back what ends the watch. */
export function watchForHang(pid: number, onHang: () => void): () => void {
  let lastUse: string | null = null;
  let stillMs = 0;
  let workMs = 0;
  const timer = setInterval(() => {
    const use = processorUseOf(pid);
    stillMs = use !== null && use === lastUse ? stillMs + betweenLooksMs : 0;
    workMs += betweenLooksMs;
    lastUse = use;
    if (stillMs < longestStillMs && workMs < longestWorkMs) return;
    clearInterval(timer);
    onHang();
  }, betweenLooksMs).unref();
  return () => clearInterval(timer);
}

/** Null where the system doesn't tell. */
function processorUseOf(pid: number): string | null {
  try {
    if (process.platform === "win32") return null;
    if (process.platform !== "linux") return execFileSync("ps", ["-o", "time=", "-p", String(pid)], { encoding: "utf8" });
    const status = readFileSync(`/proc/${pid}/stat`, "latin1");
    return status.slice(status.lastIndexOf(")") + 2).split(" ").slice(11, 13).join(" ");
  } catch {
    return null;
  }
}
