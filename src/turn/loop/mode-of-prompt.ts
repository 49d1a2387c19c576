import { isBuildApprovalPhrase } from "#conversation/intent/build-approval.ts";
import { setExecutionMode, setModeOfTask } from "#conversation/limits/execution-mode.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { holdChatToPlanning } from "#knowledge/skills/chat-wishes.ts";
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
  if (mode) setModeOfTask(task, mode);
  if (mode && (endsPlanning || strippedCommandPrompt !== ownersWords)) setExecutionMode(mode);
  return strippedCommandPrompt;
}

/** His message says it in words that no rule knows: it is about this task, and the chat begins no code until he wants some. */
export function onlyPlan(task: TaskFacts): void {
  setModeOfTask(task, "plan");
  holdChatToPlanning(task.sessionId);
}
