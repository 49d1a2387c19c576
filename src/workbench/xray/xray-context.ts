import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";

/** What an inspection may use of the step that wants it. */
export interface XRayContext {
  task: TaskFacts;
  signal: AbortSignal;
  getShellBridge(): ShellBridge | null;
}

/** What somebody else's app says of itself: the model gets it as data, without the empty lines. */
export function asOutsideDigest(lines: readonly (string | false)[], sourceLabel: string, { task }: XRayContext): string {
  const rawText = lines.filter(Boolean).join("\n");
  return wrapUntrustedExternalData({ rawText, sourceLabel, sessionId: task.sessionId }).wrappedText;
}
