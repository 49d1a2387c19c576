import { namesAnotherPlace } from "#agent/browser/session-memory/request-memory.ts";
import { ownWordsIn } from "#common/guards/owner/owners-speech.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { phraseSource } from "#common/text/phrase-pattern.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { namesScope, withoutRuledOut } from "#conversation/ledger/domain-scope.ts";
import { sitesLeftAlone } from "#conversation/ledger/mission-ledger.ts";
import { liftCallOff } from "#conversation/ledger/mission-lifecycle.ts";
import { lockToOpenPage, messagesLabel } from "#conversation/limits/derive-scope-lock.ts";
import { findBorder } from "#conversation/limits/owners-border.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import { getActiveScopeLock, setActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import type { Reading } from "#conversation/reading/reading.ts";
import type { TurnRun } from "../turn-run.ts";

/** In a longer message, nobody can tell what he says from what he has pasted. */
const longestOwn = 600;
/** A letter may be quoted with all of its lines. */
const quotation = /["“”„«»][^"“”„«»]*["“”„«»]/g;
const withDot = /\S*\.\w\S*/g;

/** Where the agent may go for the task: around the page that he saw, and to the places that he names to go there. */
export function followBorders(run: TurnRun, { staysOn: read, leavesOut, isAnswered }: Reading): void {
  const { sessionId, ownersWords } = run;
  const staysOn = read ?? findBorder(ownersWords);
  // Else nobody knows whether he names a place to go there, or to have it left out.
  if (isAnswered) openWay(sessionId, wordsWithout(leavesOut, placesIn(ownersWords)), staysOn);
  drawBorder(run, staysOn);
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
