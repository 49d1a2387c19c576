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
  const { explicitMode, strippedCommandPrompt } = parseModeCommand(ownersWords, hasPlan);
  // "Go ahead" alone may answer any question; "Go ahead and build it" ends the planning.
  const endsPlanning = /\b(?:build|ship)\b/i.test(ownersWords) && isBuildApprovalPhrase(ownersWords);
  const mode = endsPlanning ? "act" : explicitMode;
  if (mode) setModeOfTask(task, mode);
  if (mode === "act") {
    letChatCode(task.sessionId);
    onlyLooks.forget(task.sessionId);
  }
  if (mode && (endsPlanning || strippedCommandPrompt !== ownersWords)) setExecutionMode(mode);
  return strippedCommandPrompt;
}

/** His message says it in words that no rule knows: it is about this task. Where that is about software, the chat begins no code until he wants some. */
export function onlyPlan(task: TaskFacts): void {
  setModeOfTask(task, "plan");
  if (getSessionIntentClassification(task.sessionId)?.kind === "software_director_or_qa") holdChatToPlanning(task.sessionId);
}
