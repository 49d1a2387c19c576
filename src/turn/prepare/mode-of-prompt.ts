import { isBuildApprovalPhrase } from "#conversation/intent/build-approval.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { chosenExecutionMode, onlyLooks, setExecutionMode, setModeOfTask } from "#conversation/limits/execution-mode.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { holdChatToPlanning, letChatCode } from "#knowledge/skills/chat-wishes.ts";
import { isOpenPlan, plansOfChat } from "#plans/store/plan-store.ts";
import type { TurnRun } from "../turn-run.ts";
import { parseModeCommand } from "./mode-command.ts";

/**
 * Follows what the owner says about planning and acting: "/plan" and "/act" switch over for good, "don't change
 * anything" is about this prompt. Gives his words without the command.
 */
export function followModeCommand({ ownersWords, isOwnersPrompt, task }: TurnRun): string {
  if (!isOwnersPrompt) return ownersWords;
  // With "/plan", the plan may stand in an answer.
  const hasPlan = chosenExecutionMode.getState() === "plan" || plansOfChat(task.sessionId).some(isOpenPlan);
  const { mode, isSwitch, prompt } = readMode(ownersWords, hasPlan);
  if (mode) setModeOfTask(task, mode);
  if (mode === "act") {
    letChatCode(task.sessionId);
    onlyLooks.forget(task.sessionId);
  }
  if (mode && isSwitch) setExecutionMode(mode);
  return prompt;
}

/** The words go to another device, which does what they ask for: what they switch here stays so for the next ones. */
export function followSwitchOfMode(ownersWords: string): void {
  const { mode, isSwitch } = readMode(ownersWords);
  if (mode && isSwitch) setExecutionMode(mode);
}

function readMode(ownersWords: string, hasPlan?: boolean) {
  const { explicitMode, strippedCommandPrompt } = parseModeCommand(ownersWords, hasPlan);
  // "Go ahead" alone may answer any question; "Go ahead and build it" ends the planning.
  const endsPlanning = /\b(?:build|ship)\b/i.test(ownersWords) && isBuildApprovalPhrase(ownersWords);
  return { mode: endsPlanning ? "act" as const : explicitMode, isSwitch: endsPlanning || strippedCommandPrompt !== ownersWords, prompt: strippedCommandPrompt };
}

/** His message says it in words that no rule knows: it is about this task. Where that is about software, the chat begins no code until he wants some. */
export function onlyPlan(task: TaskFacts): void {
  setModeOfTask(task, "plan");
  if (getSessionIntentClassification(task.sessionId)?.kind === "software_director_or_qa") holdChatToPlanning(task.sessionId);
}
