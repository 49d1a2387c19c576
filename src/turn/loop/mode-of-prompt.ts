import { parseModeCommand } from "#common/guards/prompts/mode-command.ts";
import { setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { promptUserText } from "#conversation/ledger/prompt-user-text.ts";
import type { TurnRun } from "../turn-run.ts";

/**
 * Follows what the owner's prompt says about planning and acting: "/plan" and "/act" switch over for good, "don't
 * change anything" is about this prompt. Gives the prompt as the model reads it.
 */
export function followModeCommand({ prompt, isOwnersPrompt, task }: TurnRun): string {
  if (!isOwnersPrompt) return prompt;
  const words = promptUserText(prompt);
  const { explicitMode, strippedCommandPrompt } = parseModeCommand(words);
  if (explicitMode) task.executionMode = explicitMode;
  if (strippedCommandPrompt === words) return prompt;
  if (explicitMode) setExecutionMode(explicitMode);
  return prompt.replace(words, () => strippedCommandPrompt);
}
