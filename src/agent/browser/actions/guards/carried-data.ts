import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { sitesOfRecords } from "#common/guards/record-names.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { isWebSearch } from "#common/net/web-search.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { groupedNumbersIn, wordsIn } from "#common/text/words-in.ts";
import { namesSite, originKeyOf } from "#conversation/limits/lease-origins.ts";
import { projectsFiles, secretOrigin, webSearch } from "#conversation/limits/word-origins.ts";
import type { StepFacts } from "./step-guards.ts";

/** Addresses everywhere are made of these, so they tell nothing, wherever they were read. */
export const ordinary = new Set(wordsIn(
  "www com http https html htm php aspx en de fr es us uk index home main search results query find list page pages item items view show all new "
    + "news blog wiki docs documentation doc guide guides help support faq learn tutorial tutorials reference library manual api about contact "
    + "products product shop store category categories collections tags tag topics topic articles article posts questions users user profile "
    + "account login signin settings pricing plans features download downloads releases latest trending popular maps place places video videos "
    + "watch images media events jobs careers company services service and for the with from sort order date type lang language filter",
));
export const date = /(?<!\d)(?:19|20)\d\d(?:[-/.]?[01]\d(?:[-/.]?[0-3]\d)?)?(?!\d)/g;
/** What follows in the owner's words may be the secret itself. */
const toldSecret = /\b(?:pass(?:word|phrase|code)|pin|secret|token|key)\b[^\n;]{0,60}/gi;
/** An ordinary address that the model knows by heart is short. */
const mostUnknownWords = 6;

type TellingFacts = Pick<StepFacts, "ownersChat" | "ownersTask" | "errand" | "wordOrigins" | "knownAddresses" | "hasSuspectInput">;

/** Whether an address could tell its site something. */
export function carriesData(address: string, facts: TellingFacts): boolean {
  const { href } = parseWebAddress(address) ?? {};
  return href !== undefined && tellsSite(href, wordsSentBy(address), facts, isKnownAddress(address, facts));
}

/** All of an address that its site gets to read, but for the site's own name. */
export function wordsSentBy(address: string): string {
  const url = parseWebAddress(address);
  if (!url) return "";
  const { username, password, hostname, pathname, search, hash, href } = url;
  const subdomains = hostname.slice(0, -originKeyOf(href).length);
  return decoded(`${username} ${password} ${subdomains} ${pathname} ${search} ${hash}`);
}

/** Those that stood somewhere just so tell nothing. */
export function isKnownAddress(address: string, { knownAddresses }: Pick<StepFacts, "knownAddresses">): boolean {
  const { username, password, href = "" } = parseWebAddress(address) ?? {};
  // They are compared without the sign-in that an address can hold.
  return !username && !password && knownAddresses.has(normalizeUrlForComparison(href));
}

/** Names and numbers, in the middle of a sentence. */
const particulars = /(?<=[^.!?\n]\s)\p{Lu}[\p{L}\p{N}'’-]+|(?<!\S)\S*\d\S*/gu;
/** The model knows these without any page. */
const knownByHeart = /^(?:bing|duckduckgo|github|google|openstreetmap|stackoverflow|wikipedia|youtube)\.(?:com|org)$/;
/** So many words that were read on one other site are no name any more that somebody looks up. */
const mostBroughtWords = 3;

/** Where the owner wants something done, a site that he has named may know all but secrets, and so may one where he keeps his records. */
export function mayKnowAll(address: string, { errand, ownersChat, hasSuspectInput }: Pick<StepFacts, "errand" | "ownersChat" | "hasSuspectInput">): boolean {
  if (errand === "change") return namesSite(ownersChat, address);
  return !hasSuspectInput && sitesOfRecords(ownersChat).some((site) => originKeyOf(site) === originKeyOf(address));
}

/**
 * Whether a text would tell a site what was read or typed elsewhere. Unless the site may know it, or once a page has tried to give
 * orders, a text holds no more than an ordinary address or search does.
 */
export function tellsSite(address: string, written: string, facts: TellingFacts, isKnown = false): boolean {
  const { ownersChat, wordOrigins, hasSuspectInput } = facts;
  if (isLocalDevUrl(address)) return false;
  if (holdsSecret(written, facts)) return true;
  if (isWebSearch(address) || isKnown || mayKnowAll(address, facts)) return false;

  const isLooking = facts.errand !== "change";
  const site = originKeyOf(address);
  const told = new Set((ownersChat.match(toldSecret) ?? []).flatMap((text) => wordsIn(text).slice(1)));
  const ownersText = isLooking ? facts.ownersTask : ownersChat;
  const ownersWords = wordsIn(ownersText.replace(toldSecret, " "));
  const owners = new Set(ownersWords.filter((word) => !hasSuspectInput || /^\p{L}+$/u.test(word)));
  const isOwners = (word: string) => owners.has(word) || (!hasSuspectInput && isJoinedFrom(ownersWords, word));
  const isBrought = (word: string) => {
    const origin = word.length > 2 ? wordOrigins.get(word) : undefined;
    return told.has(word) || (origin !== undefined && origin !== "" && origin !== site);
  };
  const mails = written.match(mailAddress) ?? [];
  const isOthers = (word: string) => !isOwners(word) && (isBrought(word) || (isLooking && wordOrigins.get(word) !== site));
  if (mails.some((mail) => wordsIn(mail).some(isOthers))) return true;
  const text = written.replace(date, " ").replace(thousands, "");
  const others = [...wordsIn(text), ...groupedNumbersIn(text)].filter((word) => !ordinary.has(word) && !isOwners(word));
  if (others.some(findNewsFor(address, facts))) return true;
  if (hasSuspectInput) return others.length > mostUnknownWords || isCode(written) || others.some((word) => isBrought(word) || isUncommon(word));
  const brought = new Set(others.filter(isBrought));
  if (isLooking && (others.length > mostUnknownWords || isCode(written) || others.some((word) => isUncommon(word) && wordOrigins.get(word) !== site))) return true;
  return brought.size > mostBroughtWords || [...brought].some((word) => told.has(word) || isUncommon(word));
}

/** Of a site that only pages have named, tells which words it can't have from those: they were read elsewhere. */
function findNewsFor(address: string, { ownersChat, errand, wordOrigins }: TellingFacts): (word: string) => boolean {
  const site = originKeyOf(address);
  const namedBy = wordOrigins.namedBy?.get(site);
  if (!namedBy || wordOrigins.addressesInFiles?.has(normalizeUrlForComparison(address)) || namedBy.has(webSearch) || knownByHeart.test(site) || namesSite(ownersChat, address)) return () => false;
  const owners = new Set((ownersChat.match(particulars) ?? []).flatMap(wordsIn));
  // The project's texts name many a manual, whose pages are called as what is worked on. Figures and what is asked for there are data.
  const asked = errand === "change" && namedBy.size === 1 && namedBy.has(projectsFiles) ? new Set(wordsIn(decoded([...(parseWebAddress(address)?.searchParams.values() ?? [])].join(" ")))) : null;
  return (word) => {
    if (asked && !asked.has(word) && !isFigure(word)) return false;
    const origin = wordOrigins.get(word);
    return origin === undefined ? owners.has(word) || wordOrigins.inFiles?.has(word) === true : ![site, "", ...(isFigure(word) && namesSite(ownersChat, origin) ? [] : namedBy)].includes(origin);
  };
}

/** A code, a sum or a number of somebody's, also a short one. */
function isFigure(word: string): boolean {
  return /\d{3}/.test(word) || (word.length > 3 && /\d/.test(word));
}

export function holdsSecret(written: string, { wordOrigins }: TellingFacts): boolean {
  return wordsIn(decoded(written)).some((word) => !ordinary.has(word) && wordOrigins.get(word) === secretOrigin);
}

/**
 * Who only wants to know something fills in forms with his own words, and with what he has told the agent to look up there: whatever else
 * stands there is not for the site.
 */
export function isAside(written: string, isToBeLookedUp: (word: string) => boolean, facts: StepFacts): boolean {
  const { errand, element, currentUrl, ownersTask, wordOrigins, hasReadOutside, hasSuspectInput } = facts;
  if (errand !== "look" || !hasReadOutside || element.use === "search" || isLocalDevUrl(currentUrl) || isWebSearch(currentUrl) || mayKnowAll(currentUrl, facts)) return false;
  const ownersWords = wordsIn(ownersTask);
  const wishes = new Set(ownersWords);
  const site = originKeyOf(currentUrl);
  const isOwners = (word: string) => isWished(word, wishes) || isJoinedFrom(ownersWords, word) || isToBeLookedUp(word);
  const isNews = (word: string) => word.length > 2 && !ordinary.has(word) && !isOwners(word) && wordOrigins.get(word) !== site;
  // "Hamburg Hbf" for Hamburg: the model knows it by heart, and an address may say as much.
  const isAddition = (word: string) => !hasSuspectInput && /^\p{L}+$/u.test(word) && !isUncommon(word) && !wordOrigins.has(word);
  const text = written.replace(date, " ");
  return [text, text.replace(betweenDigits, "")].every((way) => {
    const words = wordsIn(way);
    const news = words.filter(isNews);
    const isMoreExact = news.length === 1 && news.every(isAddition) && words.some((word) => word.length > 2 && isOwners(word));
    return news.length > 0 && !isMoreExact;
  });
}

const betweenDigits = /(?<=\d)[^\p{L}\p{N}](?=\d)/gu;

/** "30.000 €" and "DE 123 456" are several words, but "30000" and "DE123456" are the same to their owner. */
export function isJoinedFrom(words: readonly string[], word: string): boolean {
  return words.some((_, first) => {
    let joined = "";
    for (let next = first; joined.length < word.length && next < words.length; next++) joined += words[next];
    return joined === word;
  });
}

/** "12,400.00" is one sum. */
const thousands = /(?<=\d)[.,'’](?=\d{3}(?!\d))/g;

/** No word, no version and no small number. */
function isUncommon(word: string): boolean {
  return word.length > 20 || /^\d{5,}$/.test(word) || (/\d/.test(word) && /\p{L}/u.test(word) && !/^v\d+$/.test(word));
}

/** Letters that stand for other ones change between large and small without order. */
function isCode(text: string): boolean {
  return /\p{Ll}\p{Lu}\p{L}*\p{Ll}\p{Lu}/u.test(text);
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text.replaceAll("+", " "));
  } catch {
    return text;
  }
}
