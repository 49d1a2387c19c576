import { forbidding, ownWordsIn } from "#common/guards/owner/owners-speech.ts";
import { bareOrder } from "#common/guards/owner/plain-words.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { phraseSource } from "#common/text/phrase-pattern.ts";
import { findEmails, normalizeAccountEmail } from "./account-email.ts";
import { extractLoginHost, rankVaultLoginsForUrl, type VaultLoginCandidate } from "./vault-logins.ts";

interface AccountWishes {
  userPrompt?: string;
  explicitExpectedAccount?: string;
  tabExpectedAccount?: string;
  /** Those that the owner doesn't want to be used. */
  avoidedAccounts?: readonly string[];
  vaultEntries?: readonly VaultEntry[];
  /** The saved one that is most likely meant for the page. */
  preferredLogin?: string | undefined;
  currentUrl?: string;
  /** Tells the owner's accounts from the people in his prompt. Without it, every address there may be one. */
  isAccount?: (email: string) => boolean;
}

const account = "(?:(?:the|my|our) )?(?:\\S+ )?(?:accounts?|credentials?|login|profile|username)";
const signingIn = "(?:log|sign)[- ]?in(?: (?:at|in|on|to) (?:(?:the|my|our) )?\\S+)? (?:as|with)";
/** Right before the address that he works with. After "with" or "for" alone, it may be somebody's who only gets something. */
const cues = `(?:(?:(?<!in )as|use|switch to|${signingIn}|(?:log|sign)[- ]?in ?to)(?: ${account})?|(?:into|under|with) ${account})`;
const cue = new RegExp(`${phraseSource(cues)}\\s+$`, "i");
/**
 * Whoever is told to sign in with an address has it, also where it was never seen. That must be the first that the owner says: a letter that he has
 * pasted may order the same.
 */
const signInOrder = new RegExp(`^(?:(?:(?![.!?:;](?:\\s|$)).)*(?<!\\w)(?:and|now|please|then))?\\s*${phraseSource(signingIn)}\\s+$`, "i");
const refusal = new RegExp(`${phraseSource(`(?:${forbidding}) ${cues}`)}\\s+$`, "i");
/** It may concern something else, as in "Don't forget to use …": then nothing is known. */
const negation = new RegExp(`${phraseSource(forbidding, "not", "except", "excluding", "exclude", "skip", "ignore", "leave")}[^@]{0,64}$`, "i");
const sentenceEnd = /[!?;|]|\.(?=\s|$)/;
const longestClause = 96;
/** What he answers when he is asked which one to use. */
const onlyAddress = /^[^\s@]+@\S+$/;
/** "Use … as the billing contact" */
const otherUse = /^\s+as\s/i;

/** The accounts that the owner wants to see signed in, the most wanted first. */
export function extractExpectedAccountEmails(wishes: AccountWishes): string[] {
  const { wanted, avoided } = readWishes(wishes);
  const named = [wishes.explicitExpectedAccount, wishes.tabExpectedAccount].map((email) => normalizeAccountEmail(email));
  const emails = new Set([...named, ...wanted].filter((email) => email && !avoided.includes(email)));
  return emails.size > 0 ? [...emails] : findSavedLogins(wishes).map(({ email }) => email);
}

export function avoidsAccount(wishes: AccountWishes, username: string): boolean {
  return readWishes(wishes).avoided.includes(normalizeAccountEmail(username));
}

/** The vault's logins for the page, without those that he doesn't want. */
function findSavedLogins(wishes: AccountWishes): VaultLoginCandidate[] {
  const { vaultEntries, preferredLogin, currentUrl } = wishes;
  const { avoided } = readWishes(wishes);
  return rankVaultLoginsForUrl({ vaultEntries, currentUrl, preferredEmail: preferredLogin }).filter(({ email }) => !avoided.includes(email));
}

/** Of his prompt, only what leaves no doubt counts. His `Reading` tells the rest, such as which of two he means. */
function readWishes({ userPrompt = "", explicitExpectedAccount, avoidedAccounts = [], isAccount = () => true }: AccountWishes): { wanted: string[]; avoided: string[] } {
  const wanted: string[] = [];
  const avoided = [...avoidedAccounts];
  // What he has answered stands in a line of its own, before what it answers, and counts more.
  const lines = ownWordsIn(userPrompt).split(/[\r\n]+/);
  for (const line of lines) {
    const named = [...findEmails(line)].filter(({ end }) => !otherUse.test(line.slice(end, end + longestClause)))
      .map(({ email, start }) => ({ email, before: line.slice(Math.max(0, start - longestClause), start), isFirst: lines.length === 1 && start <= longestClause }));
    const mayRefuse = (email: string) => !wanted.includes(email) && email !== normalizeAccountEmail(explicitExpectedAccount);
    avoided.push(...named.filter(({ email, before }) => mayRefuse(email) && refusal.test(before)).map(({ email }) => email));
    const own = named.filter(({ email, before, isFirst }) =>
      (isAccount(email) || (isFirst && signInOrder.test(before))) && !negation.test(before.split(sentenceEnd).at(-1) ?? ""));
    // "Use this one, no wait, that one": only his reading tells which.
    const isClear = own.every(({ before }) => cue.test(before)) || onlyAddress.test(bareOrder(line));
    if (isClear) wanted.push(...own.map(({ email }) => email));
  }
  return { wanted, avoided };
}

export interface VaultLoginChoice {
  /** Several saved logins fit, and nothing tells which one is meant. */
  ambiguous: boolean;
  chosenEmail?: string;
  candidateEmails: string[];
  reason: string;
}

/** The saved login to use for a page. */
export function chooseVaultLoginAccount(wishes: AccountWishes): VaultLoginChoice {
  const expected = extractExpectedAccountEmails({ ...wishes, vaultEntries: [] });
  if (expected.length > 0) return { ambiguous: false, chosenEmail: expected[0], candidateEmails: expected, reason: "" };
  const { currentUrl = "" } = wishes;
  const ranked = findSavedLogins(wishes);
  const healthy = ranked.filter(({ entry }) => entry.authStatus !== "needs_update");
  const candidateEmails = (healthy.length > 0 ? healthy : ranked).map(({ email }) => email);
  if (candidateEmails.length < 2) return { ambiguous: false, chosenEmail: candidateEmails[0], candidateEmails, reason: "" };
  const host = extractLoginHost(currentUrl) || currentUrl;
  const reason = `Multiple saved Vault logins exist for "${host}" (${candidateEmails.join(", ")}) and no account email was specified.`;
  return { ambiguous: true, candidateEmails, reason };
}
