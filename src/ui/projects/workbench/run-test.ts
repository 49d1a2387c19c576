/*
 * Runs the command of a found test through the shell bridge and reports the outcome as a toast, or
 * nothing if no answer comes.
 */
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DiscoveredTest } from "#workbench/studio/test-discovery.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** Runs one test as the owner would in a terminal. */
export async function runTest(cwd: string, { name, runCommand }: DiscoveredTest): Promise<void> {
  const run = await getShellBridge()?.coderRunScript?.({ cwd, command: runCommand });
  if (!run) return;
  // stderr stands last, so its final line is preferred to that of stdout.
  const lastLine = `${run.stdout}\n${run.stderr}`.trim().split("\n").at(-1) ?? "";
  if (run.ok) showToast(`“${name}” passed.`, { tone: "done" });
  else showToast(`“${name}” failed: ${lastLine}`, { tone: "failed" });
}
