import { normalizeAccountEmail } from "#agent/browser/accounts/account-email.ts";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { isContinuationPrompt } from "#agent/browser/session-memory/request-memory.ts";
import { domainScopesOf } from "#conversation/ledger/domain-scope.ts";
import { callOffSites } from "#conversation/ledger/mission-lifecycle.ts";
import { lockToOpenPage } from "#conversation/limits/derive-scope-lock.ts";
import { findBorder } from "#conversation/limits/owners-border.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { getActiveScopeLock, setActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import type { Reading } from "#conversation/reading/reading.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import type { TurnRun } from "../turn-run.ts";
import { onlyPlan } from "./mode-of-prompt.ts";

/** "Yes, go on" still means the accounts that were named before. */
const accountsOfChat = chatFact<{ account: string; avoided: readonly string[] }>({ account: "", avoided: [] });

/**
 * What a message says holds for its task, from the first step that it could concern. All of it only holds steps back. Nothing here may
 * wait: such a step goes on right afterwards.
 */
export function followReading(run: TurnRun, { changesNothing, staysOn, leavesOut, account }: Reading): void {
  const { sessionId, task } = run;
  if (changesNothing) onlyPlan(task);
  drawBorder(run, staysOn ?? findBorder(run.ownersWords));
  const scopes = leavesOut.flatMap(domainScopesOf);
  if (scopes.length > 0) callOffSites(sessionId, scopes);
  chooseAccount(run, normalizeAccountEmail(account), leavesOut.map(normalizeAccountEmail).filter(Boolean));
}

/** Around the page that he saw as he wrote: the agent may have gone on since. */
function drawBorder({ sessionId, page }: TurnRun, staysOn: Reading["staysOn"]): void {
  const border = staysOn && lockToOpenPage(page, staysOn);
  const drawn = getActiveScopeLock(sessionId);
  const isNarrow = drawn?.enabled && drawn.allowedPathPrefixes.length > 0 && checkScopeLockUrl(page, drawn).allowed;
  if (border && !isNarrow) setActiveScopeLock(border, sessionId);
}

function chooseAccount({ sessionId, task, goal, request }: TurnRun, named: string, avoided: readonly string[]): void {
  const before = goal !== request || isContinuationPrompt(request) ? accountsOfChat.get(sessionId) : { account: "", avoided: [] };
  const account = named || (avoided.includes(before.account) ? "" : before.account);
  task.account = account;
  task.avoidedAccounts = [...avoided, ...before.avoided].filter((email) => email !== account);
  accountsOfChat.set(sessionId, { account, avoided: task.avoidedAccounts });
  if (!account || getTaskAtWork() !== task) return;
  // Who is signed in was judged as the turn began, before this was known.
  for (const { id, signedInAccount } of agent.tabs) {
    const signedIn = normalizeAccountEmail(signedInAccount);
    if (signedIn && signedIn !== account) agent.syncPassiveTabAccountSignals(id, [signedIn]);
  }
}
