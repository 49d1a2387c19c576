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
  if (explicitMode) task.executionMode = explicitMode;
  if (explicitMode && strippedCommandPrompt !== ownersWords) setExecutionMode(explicitMode);
  return strippedCommandPrompt;
}
