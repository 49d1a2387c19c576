import { normalizeAccountEmail } from "#agent/browser/accounts/account-email.ts";
import { isOwnersAccount } from "#agent/browser/accounts/owners-accounts.ts";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { isContinuationPrompt, namesAnotherPlace } from "#agent/browser/session-memory/request-memory.ts";
import { ownWordsIn } from "#common/guards/owner/owners-speech.ts";
import { bareOrder } from "#common/guards/owner/plain-words.ts";
import { deedsIn } from "#common/prompts/task-words.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { phraseSource } from "#common/text/phrase-pattern.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { domainScopesOf, namesScope, withoutRuledOut } from "#conversation/ledger/domain-scope.ts";
import { sitesLeftAlone } from "#conversation/ledger/mission-ledger.ts";
import { callOffSites, liftCallOff } from "#conversation/ledger/mission-lifecycle.ts";
import { lockToOpenPage, messagesLabel } from "#conversation/limits/derive-scope-lock.ts";
import { onlyLooks } from "#conversation/limits/execution-mode.ts";
import { findBorder } from "#conversation/limits/owners-border.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import { getTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { getActiveScopeLock, setActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import type { Reading } from "#conversation/reading/reading.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { findWaitingTask } from "../relay/queued-task.ts";
import type { TurnRun } from "../turn-run.ts";
import { onlyPlan } from "./mode-of-prompt.ts";

type Accounts = Pick<TaskFacts, "account" | "avoidedAccounts" | "unknownAccount">;

/** "Yes, go on" still means the accounts that were named before. */
const accountsOfChat = chatFact<Accounts>({});

/** In a longer message, nobody can tell what he says from what he has pasted. */
const longestOwn = 600;
/** A letter may be quoted with all of its lines. */
const quotation = /["“”„«»][^"“”„«»]*["“”„«»]/g;
const withDot = /\S*\.\w\S*/g;

/**
 * What a message says holds for its task, from the first step that it could concern. It only holds steps back; where he wants to go, his own words
 * tell. Nothing here may wait: such a step goes on right afterwards.
 */
export function followReading(run: TurnRun, reading: Reading): void {
  const { sessionId, task } = run;
  const { leavesOut, account } = reading;
  const goesOn = (run.goal !== run.request || isContinuationPrompt(run.request)) && !findWaitingTask(run);
  const changesNothing = reading.changesNothing || (goesOn && onlyLooks.get(sessionId) && !ordersDeed(run.ownersWords));
  if (changesNothing) onlyPlan(task);
  // An app may want something in the same chat meanwhile.
  if (run.ownersWords) onlyLooks.set(sessionId, changesNothing);
  const staysOn = reading.staysOn ?? findBorder(run.ownersWords);
  // Else nobody knows whether he names a place to go there, or to have it left out.
  if (reading.isAnswered) openWay(sessionId, wordsWithout(leavesOut, placesIn(run.ownersWords)), staysOn);
  drawBorder(run, staysOn);
  const scopes = leavesOut.flatMap(domainScopesOf);
  if (scopes.length > 0) callOffSites(sessionId, scopes);
  chooseAccount(run, goesOn, normalizeAccountEmail(account), leavesOut.map(normalizeAccountEmail).filter(Boolean));
}

/** "Yes, book it", and not "Yes, look at the others as well" */
function ordersDeed(words: string): boolean {
  const [verb = ""] = wordsIn(bareOrder(words));
  return deedsIn(verb).length > 0;
}

/** His own words, without files and people: "Is that letter real?", "Summarise jobber.csv" and "Write to ana@jobber.com" lead nowhere. */
function placesIn(words: string): string {
  if (words.length > longestOwn) return "";
  const isSite = (word: string) => [...webAddressesIn(word), ...bareDomainsIn(word)].length > 0;
  return ownWordsIn(words.replace(quotation, " ")).replace(mailAddress, " ").replace(withDot, (word) => (isSite(word) ? word : " "));
}

function wordsWithout(names: readonly string[], words: string): string {
  return names.reduce((rest, name) => rest.replace(new RegExp(phraseSource(escapePattern(name.trim())), "gi"), " "), words);
}

/** To the places that he names, though he has kept the agent away from them before. */
function openWay(sessionId: string, words: string, staysOn: Reading["staysOn"]): void {
  const drawn = getActiveScopeLock(sessionId);
  if (!staysOn && drawn?.enabled && drawn.label !== messagesLabel && namesAnotherPlace(words, drawn)) setActiveScopeLock(null, sessionId);
  const wanted = withoutRuledOut(words);
  for (const scope of sitesLeftAlone(sessionId)) if (namesScope(wanted, scope)) liftCallOff(sessionId, scope);
}

/** Around the page that he saw as he wrote: the agent may have gone on since. A narrower one that holds there stays. */
function drawBorder({ sessionId, page, ownersWords }: TurnRun, staysOn: Reading["staysOn"]): void {
  const border = staysOn && lockToOpenPage(page, staysOn);
  const drawn = getActiveScopeLock(sessionId);
  // "Stay on this site" holds for the chat. "Find it here" is about one task.
  const isForTask = findBorder(ownersWords) === null && (!drawn?.enabled || drawn.isForTask === true);
  const isNarrow = drawn?.enabled && drawn.allowedPathPrefixes.length > 0 && checkScopeLockUrl(page, drawn).allowed;
  if (border && !isNarrow) setActiveScopeLock({ ...border, isForTask }, sessionId);
}

function chooseAccount({ sessionId, task, ownersWords }: TurnRun, goesOn: boolean, named: string, avoided: readonly string[]): void {
  const before = { account: "", unknownAccount: "", avoidedAccounts: [], ...(goesOn && accountsOfChat.get(sessionId)) };
  const isKnown = isOwnersAccount(agent, named);
  const account = isKnown ? named : avoided.includes(before.account) ? "" : before.account;
  task.account = account;
  task.unknownAccount = isKnown ? "" : named || before.unknownAccount;
  task.avoidedAccounts = [...avoided, ...before.avoidedAccounts].filter((email) => email !== account);
  if (ownersWords) accountsOfChat.set(sessionId, task);
  if (!account || getTaskAtWork() !== task) return;
  // Who is signed in was judged as the turn began, before this was known.
  for (const { id, signedInAccount } of agent.tabs) {
    const signedIn = normalizeAccountEmail(signedInAccount);
    if (signedIn && signedIn !== account) agent.syncPassiveTabAccountSignals(id, [signedIn]);
  }
}
