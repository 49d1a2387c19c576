/*
 * Tells whether a turn may carry on in the docked browser's open page, judged by the last reply's
 * steps, the page's address and the owner's words.
 */
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { isContinuationPrompt } from "#agent/browser/session-memory/request-memory.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { getAgreedQuestion } from "#conversation/session/agreed-question.ts";
import type { TurnRun } from "../turn-run.ts";

/** Whether the owner's "yes, do that" is about the page that the last turn has left open. */
export function goesOnInPage({ sessionId, prompt, history, isOwnersPrompt }: TurnRun): boolean {
  const { executedActions = [] } = history.findLast(({ role }) => role === "assistant") ?? {};
  // The text before a label's first space is looked up as a tool name, so one browser step in that
  // reply is enough.
  const wasInBrowser = executedActions.some((label) => (label.split(" ")[0] ?? "") in browserToolFacts);
  if (!isOwnersPrompt || !wasInBrowser || !/^https?:/i.test(dockedBrowserAgent.getState().currentUrl)) return false;
  return isContinuationPrompt(prompt) || getAgreedQuestion(sessionId) !== "";
}
