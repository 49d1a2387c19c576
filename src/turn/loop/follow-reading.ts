import { normalizeAccountEmail } from "#agent/browser/accounts/account-email.ts";
import { domainScopesOf } from "#conversation/ledger/domain-scope.ts";
import { callOffSites } from "#conversation/ledger/mission-lifecycle.ts";
import { lockToOpenPage } from "#conversation/limits/derive-scope-lock.ts";
import { setActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import type { Reading } from "#conversation/reading/reading.ts";
import type { TurnRun } from "../turn-run.ts";

/**
 * What a message says holds for its task, from the first step that it could concern. All of it only holds steps back. Nothing here may
 * wait: such a step goes on right afterwards.
 */
export function followReading({ sessionId, page, task }: TurnRun, { changesNothing, staysOn, leavesOut, account }: Reading): void {
  if (changesNothing) task.executionMode = "plan";
  const border = staysOn && lockToOpenPage(page, staysOn);
  if (border) setActiveScopeLock(border);
  const scopes = leavesOut.flatMap(domainScopesOf);
  if (scopes.length > 0) callOffSites(sessionId, scopes);
  task.account = normalizeAccountEmail(account);
  task.avoidedAccounts = leavesOut.map(normalizeAccountEmail).filter(Boolean);
}
