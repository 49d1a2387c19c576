import { asSaid, isQuestion, refusing } from "#common/guards/owner/owners-speech.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { beginsTask, isAnswer, isContinueWord, shortestTask } from "./prompt-intents.ts";

const whatWasSaid = phrasePattern("and", "also", "it", "others?", "same", "that", "them", "there", "these", "they", "those");
const refusal = new RegExp(`^(?:${refusing})(?= |$)`, "u");

/** "And who owes me money?", "Show them as a table" */
export function goesOnFrom(prompt: string): boolean {
  return whatWasSaid.test(prompt);
}

/** Whether it has nothing to do with the task before. "No, the blue ones from the autumn sale" puts that right. */
export function leavesTask(prompt: string): boolean {
  const isWhole = beginsTask(prompt) || isQuestion(prompt) || prompt.trim().length >= shortestTask;
  return isWhole && !goesOnFrom(prompt) && !isContinueWord(prompt) && !isAnswer(prompt) && !refusal.test(asSaid(prompt));
}
