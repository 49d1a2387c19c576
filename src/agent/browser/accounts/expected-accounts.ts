import { forbidding, givingWay } from "#common/guards/owner/owners-speech.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { phraseSource } from "#common/text/phrase-pattern.ts";
import { findEmails, normalizeAccountEmail } from "./account-email.ts";
import { extractLoginHost, rankVaultLoginsForUrl, type VaultLoginCandidate } from "./vault-logins.ts";

interface AccountWishes {
  userPrompt?: string;
  explicitExpectedAccount?: string;
  tabExpectedAccount?: string;
  vaultEntries?: readonly VaultEntry[];
  /** The saved one that is most likely meant for the page. */
  preferredLogin?: string | undefined;
  currentUrl?: string;
  /** Tells the owner's accounts from the people in his prompt. Without it, every address there may be one. */
  isAccount?: (email: string) => boolean;
}

/** Has a person after it, who may well have one of the owner's addresses. */
const withPerson = "e-?mail|invite|contact|cc|bcc|add|answer|ask|block|call|delete|find|give|look up|message|notify|pay|refund|remind|remove|send|subscribe|tell|text|thank|who|write";
const sending = "e-?mail|forward|mail|reply|send|share|write";

/** Before an address that the agent has never seen as an account, but is told to sign in with. */
const signInCue = new RegExp(
  phraseSource("sign(?:ed)?[\\s-]?in|log(?:ged)?[\\s-]?in|login|use|switch to|accounts?|profile|username|credentials?")
    + `(?:(?!\\sfor\\s|(?:,|\\s(?:and|then|to))\\s+(?:${withPerson}|${sending}|change|create|give|search|update)\\s)[^@\\r\\n]){0,32}$`,
  "i",
);
/** "… is the login for the shop" */
const isLogin = /^\s+is\s+(?:the|my|our)\s+(?:(?!wrong|old)[\w-]+\s+){0,2}(?:account|login|username)(?!\w)/i;
/** "Use … as the billing contact" */
const isContact = /^\s+(?:as|for)\s+(?:an?|h(?:er|is)|our|the(?:ir)?)\s+(?:[\w-]+\s+){0,2}(?:address|clients?|contact|customers?|e-?mails?|invoices?|recipient)(?!\w)/i;
/** Before an address that gets something, though it may be one of the owner's own. */
const recipientCue = new RegExp(
  `(?<!\\w)(?:(?:${sending})[\\s-][^@\\r\\n]{0,48}?(?<!\\w)to|share\\s(?:(?!(?<!\\w)using(?!\\w))[^@\\r\\n]){0,48}?(?<!\\w)with|${withPerson}|(?:^|[,.;:!?]|(?<!\\w)(?:and|please|then))\\s*mail)\\s*:?\\s*$`, "i",
);
/** "Forward it from this one to that one" */
const sendsIt = new RegExp(phraseSource(sending), "i");
/** "Has … answered?" */
const isPerson = /^\s+(?:already\s+)?(?:answer|call|confirm|paid|pay|repl|said|say|send|sent|writ|wrote)/i;
/** "The mail from …" has come from there, but "Send the mail from …" and "Mail from … to …" name the account. */
const authorCue =
  /(?:^(?!.*(?<!\w)(?:forward|reply|send|write)(?!\w)).*|(?=[^@]*by\s*$))(?<!\w)(?:answers|(?:an|any|the) answer|anything|bills?|e-?mails?|files?|invoices?|letters?|mails?|messages?|news|offers?|orders?|photos?|reply|replies|something)\s+(?:\w+\s+){0,2}(?:by|from)\s*$/i;
/** "I'm signed in as …", "That's …": so it stands, and not so he wants it. */
const standsSo =
  /(?<!\w)(?:i['’]?m|i am|it['’]?s|it is|you['’]?re|you are|that['’]?s|this is|are you|were you|you (?:chose|took|used)|currently|still)(?!\w)(?:(?!(?<!\w)(?:need|should|switch|take|try|use|want)(?!\w))[^@.,;!?\r\n]){0,32}$/i;
/** "… is the wrong account", "… no longer works" */
const isUseless =
  /^\s+(?:account\s+)?(?:(?:is|was)\s+(?:(?:the|an?|my|our)\s+)?(?:blocked|expired|for|gone|locked|no longer|not|old|other|private|wrong)|(?:isn|doesn|can|won)['’]?t|does not|cannot|no longer|never)(?!\w)/i;
const cue = /(?<!\w)(?:use|with|as|accounts?|profile|login|sign\s?in|username|credentials?|for|under|into)(?!\w)[^@\r\n]{0,48}$/i;
const longestCue = 64;

const clauseEnd = /[\r\n!?;|]|\.(?=\s)/;
const longestClause = 96;
const passing = "exclude|skip|ignore|leave";
const negations = phraseSource(
  `(?:${forbidding})(?: (?:touch|use|open|switch|modify|overwrite|mix|sign ?in)(?!\\w))?`, "no longer use", "stop (?:using|signing in)", "not", "except", "excluding", passing,
);
const negation = new RegExp(`${negations}[^@\\r\\n]{0,64}$|(?<!\\w)leave(?!\\w)[^@\\r\\n]{0,36}(?<!\\w)alone(?!\\w)`, "i");
const negationWord = new RegExp(negations, "i");
/** "Wrong account: …", but not "Wrong account, …" */
const calledWrong = /(?<!\w)wrong\s+(?:account|login|profile|user(?:name)?)\s*[:(]?\s*$/i;
/** "If you're not signed in as …" */
const condition = /(?<!\w)(?:if|unless|in\s+case)(?!\w)[^,]*$/i;
/** "If it asks don't use …" */
const order = new RegExp(`(?<!(?:you|we|they|i|it)\\s{1,3})${phraseSource(forbidding, passing)}`, "i");
/** "Don't forget to use …", "Leave the shared login alone and sign in with …" */
const otherWish = /^\s+(?:forget|fail|hesitate)(?!\w)|^\s*[^,\s].*(?:,|(?<!\w)(?:and|but|then))\s.*(?<!\w)(?:use|take|try|continue|sign\s?in|log\s?in|switch\s+to)(?!\w)/i;
/** "… instead of", "Switch from", "Log out of" */
const left = new RegExp(
  phraseSource("anything but", givingWay, "(?:switch|change) (?:(?:the |my )?accounts? )?from", "(?:sign|log) ?out(?: (?:of|from))?",
    "(?:nicht|(?:an)?statt|pas|au lieu de|en vez de)(?: (?:als|avec|con|mit))?", "no us(?:ar|es?)",
  ) + "\\s+(?:(?:the|my|our)\\s+)?(?:accounts?\\s+)?$", "i",
);
/** "Not this one, that one" */
const contrast = /(?<!\w)(?<!(?:do|does|did)\s)(?:not|nicht|pas)\s+$/i;
/** "Use this one, no wait, that one" */
const corrected = /^[\s,.;:–—-]*(?:(?:actually|i mean(?:t)?|make (?:it|that)|no|oh|oops|or rather|scratch that|sorry|wait)[\s,.;:–—-]+)+(?:(?:as|it['’]?s|the other one|use|with)[\s,.;:–—-]+){0,2}$/i;
const listing = /^\s*(?:,|&|\/|or|nor|and|,\s*(?:or|nor|and))\s*$/i;

/** The accounts that the owner wants to see signed in, the most wanted first. */
export function extractExpectedAccountEmails(wishes: AccountWishes): string[] {
  const named = [wishes.explicitExpectedAccount, wishes.tabExpectedAccount].map((account) => normalizeAccountEmail(account));
  const wanted = new Set([...named, ...readPrompt(wishes.userPrompt, wishes.isAccount).wanted].filter(Boolean));
  return wanted.size > 0 ? [...wanted] : findSavedLogins(wishes).map(({ email }) => email);
}

/** The vault's logins for the page, without those that the prompt says to keep away from. */
function findSavedLogins({ userPrompt, vaultEntries, preferredLogin, currentUrl }: AccountWishes): VaultLoginCandidate[] {
  const { refused } = readPrompt(userPrompt);
  return rankVaultLoginsForUrl({ vaultEntries, currentUrl, preferredEmail: preferredLogin }).filter(({ email }) => !refused.includes(email));
}

/** The accounts in a prompt. Those that it says to use come before those that it only names. */
function readPrompt(prompt = "", isAccount: AccountWishes["isAccount"] = () => true): { wanted: string[]; refused: string[] } {
  const asked: string[] = [];
  const named: string[] = [];
  const refused: string[] = [];
  const current: string[] = [];
  const useless: string[] = [];
  let previous = { email: "", end: 0, isRefused: false, isRecipient: false, isContrast: false };
  for (const { email, start, end } of findEmails(prompt)) {
    // "Never use this one or that one" means both.
    const between = prompt.slice(previous.end, start);
    const isNext = listing.test(between);
    const isListed = previous.isRefused && isNext && !(previous.isContrast && between.trim() === ",");
    const clause = clauseBefore(prompt, start);
    if (corrected.test(between)) {
      for (const wishes of [asked, named]) if (wishes.at(-1) === previous.email) useless.push(...wishes.splice(-1));
    }
    const before = prompt.slice(Math.max(previous.end, start - longestCue), start);
    const after = prompt.slice(end, end + longestCue);
    const isCalledWrong = calledWrong.test(before);
    const isLeft = left.test(before) || isCalledWrong;
    const isRefused = isListed || isLeft || (negation.test(clause) && !isAboutElse(clause));
    const isRecipient = (previous.isRecipient && isNext) || recipientCue.test(before) || (/^\s+to\s+$/.test(between) && sendsIt.test(clause)) || (authorCue.test(clause) && !/^\s+to\s/.test(after)) || isPerson.test(after);
    const fails = isUseless.test(after);
    // "If this one doesn't work, use that one" wants this one first.
    const isFirstTry = fails && condition.test(clause);
    if (isRefused) refused.push(email);
    else if ((signInCue.test(before) && !isRecipient && !isContact.test(after)) || isLogin.test(after) || (isAccount(email) && !isRecipient)) {
      const wish = isFirstTry || cue.test(before) ? asked : named;
      (fails && !isFirstTry ? useless : standsSo.test(before) ? current : wish).push(email);
    }
    previous = { email, end, isRefused, isRecipient: isRecipient && !isRefused, isContrast: contrast.test(before) || isCalledWrong };
  }
  return { wanted: [[...asked, ...named], current, useless].find(({ length }) => length > 0) ?? [], refused };
}

function clauseBefore(prompt: string, start: number): string {
  const before = prompt.slice(Math.max(0, start - longestClause), start);
  return before.split(clauseEnd).at(-1) || before;
}

/** A "not" may concern something else than the account after it. */
function isAboutElse(clause: string): boolean {
  return (condition.test(clause) && !order.test(clause)) || otherWish.test(clause.split(negationWord).at(-1) ?? "");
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
