import { normalizeAccountEmail } from "#agent/browser/accounts/account-email.ts";
import { isOwnersAccount } from "#agent/browser/accounts/owners-accounts.ts";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { getTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import type { Reading } from "#conversation/reading/reading.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import type { TurnRun } from "../turn-run.ts";

type Accounts = Required<Pick<TaskFacts, "account" | "avoidedAccounts" | "unknownAccount">>;

/** "Yes, go on" still means the accounts that were named before. */
const accountsOfChat = chatFact<Accounts>({ account: "", avoidedAccounts: [], unknownAccount: "" });

/** The addresses of his own that the task works with, and those that it leaves alone. */
export function followAccounts({ sessionId, task, ownersWords }: TurnRun, { account: read, leavesOut }: Reading, goesOn: boolean): void {
  const named = normalizeAccountEmail(read);
  const avoided = leavesOut.map(normalizeAccountEmail).filter(Boolean);
  const before: Partial<Accounts> = goesOn ? accountsOfChat.get(sessionId) : {};
  const isKnown = isOwnersAccount(agent, named);
  const account = isKnown ? named : avoided.includes(before.account ?? "") ? "" : (before.account ?? "");
  const accounts: Accounts = {
    account,
    unknownAccount: isKnown ? "" : named || (before.unknownAccount ?? ""),
    avoidedAccounts: [...avoided, ...(before.avoidedAccounts ?? [])].filter((email) => email !== account),
  };
  Object.assign(task, accounts);
  // An app may want something in the same chat meanwhile.
  if (ownersWords) accountsOfChat.set(sessionId, accounts);
  if (!account || getTaskAtWork() !== task) return;
  // Who is signed in was judged as the turn began, before this was known.
  for (const { id, signedInAccount } of agent.tabs) {
    const signedIn = normalizeAccountEmail(signedInAccount);
    if (signedIn && signedIn !== account) agent.syncPassiveTabAccountSignals(id, [signedIn]);
  }
}
