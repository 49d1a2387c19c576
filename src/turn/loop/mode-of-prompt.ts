import { isBuildApprovalPhrase } from "#conversation/intent/build-approval.ts";
import { setExecutionMode } from "#conversation/limits/execution-mode.ts";
import type { TurnRun } from "../turn-run.ts";
import { parseModeCommand } from "./rules/mode-command.ts";

/**
 * Follows what the owner says about planning and acting: "/plan" and "/act" switch over for good, "don't change
 * anything" is about this prompt. Gives his words without the command.
 */
export function followModeCommand({ ownersWords, isOwnersPrompt, task }: TurnRun): string {
  if (!isOwnersPrompt) return ownersWords;
  const { explicitMode, strippedCommandPrompt } = parseModeCommand(ownersWords);
  // "Go ahead" alone may answer any question; "Go ahead and build it" ends the planning.
  const endsPlanning = /\b(?:build|ship)\b/i.test(ownersWords) && isBuildApprovalPhrase(ownersWords);
  const mode = endsPlanning ? "act" : explicitMode;
  if (mode) task.executionMode = mode;
  if (mode && (endsPlanning || strippedCommandPrompt !== ownersWords)) setExecutionMode(mode);
  return strippedCommandPrompt;
}
