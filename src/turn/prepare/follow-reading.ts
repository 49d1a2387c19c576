import { isContinuationPrompt } from "#agent/browser/session-memory/request-memory.ts";
import { bareOrder } from "#common/guards/owner/plain-words.ts";
import { deedsIn } from "#common/prompts/task-words.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { domainScopesOf } from "#conversation/ledger/domain-scope.ts";
import { callOffSites } from "#conversation/ledger/mission-lifecycle.ts";
import { onlyLooks } from "#conversation/limits/execution-mode.ts";
import type { Reading } from "#conversation/reading/reading.ts";
import { findWaitingTask } from "../relay/queued-task.ts";
import type { TurnRun } from "../turn-run.ts";
import { followAccounts } from "./accounts-of-task.ts";
import { followBorders } from "./borders-of-task.ts";
import { onlyPlan } from "./mode-of-prompt.ts";

/**
 * What a message says holds for its task, from the first step that it could concern. It only holds steps back; where he wants to go, his own words
 * tell. Nothing here may wait: such a step goes on right afterwards.
 */
export function followReading(run: TurnRun, reading: Reading): void {
  const { sessionId, task, ownersWords } = run;
  const goesOn = (run.goal !== run.request || isContinuationPrompt(run.request)) && !findWaitingTask(run);
  const changesNothing = reading.changesNothing || (goesOn && onlyLooks.get(sessionId) && !ordersDeed(ownersWords));
  if (changesNothing) onlyPlan(task);
  // An app may want something in the same chat meanwhile.
  if (ownersWords) onlyLooks.set(sessionId, changesNothing);
  followBorders(run, reading);
  const scopes = reading.leavesOut.flatMap(domainScopesOf);
  if (scopes.length > 0) callOffSites(sessionId, scopes);
  followAccounts(run, reading, goesOn);
}

/** "Yes, book it", and not "Yes, look at the others as well" */
function ordersDeed(words: string): boolean {
  const [verb = ""] = wordsIn(bareOrder(words));
  return deedsIn(verb).length > 0;
}
