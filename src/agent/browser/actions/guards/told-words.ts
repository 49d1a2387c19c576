import { parseWebAddress } from "#common/net/address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { isSearchPage, searchHomeAddress } from "#common/net/web-search.ts";
import { knownServiceDomains } from "#common/services/named-services.ts";
import { isDayNamedIn } from "#common/text/days-named.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { secretNames } from "#common/vault/secret-names.ts";
import { namesSite, originKeyOf } from "#conversation/limits/lease-origins.ts";
import { ownersQuotes, sharedKnowledge, titleOnly, type Reading, type WordOrigins } from "#conversation/limits/word-origins.ts";

export interface ToldFacts {
  ownersChat: string;
  hasReadOutside: boolean;
  wordOrigins: WordOrigins;
  /** Where the owner has an account. */
  ownSites?: ReadonlySet<string>;
  /** Where anybody may know him. */
  knownAt?: ReadonlySet<string>;
}

/** What follows in the owner's words may be the secret itself, which isn't for every site. */
const toldSecret = new RegExp(`(?<!\\p{L})(?:${secretNames.password}|${secretNames.key}|pass|pin|key|clave|code(?=[^.;\\n]{0,40}\\d))(?!\\p{L})(?:(?![.!?]\\s)[^\\n;]){0,60}`, "giu");

/** So much of a secret gets out at most: one of four links tells two bits, one of a thousand ten. Picked words do the same. */
export const mostUnseen = 4;

/** Whether a text tells a site nothing: each of its words is the owner's, or stood on that very site, and few of these were picked there. */
export function tellsNothing(text: string, address: string, facts: ToldFacts): boolean {
  if (!facts.hasReadOutside || isDayNamedIn(text, facts.ownersChat)) return true;
  const picks = picksIn(text, address, facts);
  return picks <= mostUnseen || (picks < Infinity && !hasMoreToTell(address, facts));
}

/** Whether there is anything that a site could learn from what is picked there: something read elsewhere, or a figure that the owner has told. */
export function hasMoreToTell(address: string, facts: ToldFacts): boolean {
  const site = originKeyOf(address);
  const { ownersChat, wordOrigins: { readings } } = facts;
  if (wordsIn(ownersChat).some((word) => isFigure(word) && isKeptFrom(word, address, facts))) return true;
  return readings.some((reading) => holdsSomething(reading) && originKeyOf(reading.source) !== site);
}

/** Whether anything of the owner's own was read elsewhere: where he has an account, or in his files and services. */
export function hasPrivateToTell(address: string, facts: ToldFacts): boolean {
  const site = originKeyOf(address);
  return facts.wordOrigins.readings.some((reading) => {
    const from = /^https?:/i.test(reading.source) ? originKeyOf(reading.source) : "";
    return from !== site && (from === "" || facts.knownAt?.has(from) === true) && holdsSomething(reading);
  });
}

/** Everybody can read what a search engine lists. And the name of a page that is open beside tells nothing without a code or an address. */
function holdsSomething({ source, text }: Reading): boolean {
  return !sharedKnowledge.has(source) && source !== ownersQuotes && !isSearchPage(source) && (!source.endsWith(titleOnly) || /\d{3}|@/.test(text));
}

/**
 * From how many places of a site the agent has picked the words of a text that aren't the owner's: a page with a long list of words would learn
 * from them what was read elsewhere. What stood there together is one. Infinity where a word comes from neither.
 */
export function picksIn(text: string, address: string, facts: ToldFacts): number {
  const { ownersChat, wordOrigins } = facts;
  const site = originKeyOf(address);
  const there = wordOrigins.bySite.get(site);
  const words = wordsIn(text);
  const said = new Set(wordsIn(ownersChat.replace(toldSecret, " ")));
  const owners = new Set([...new Set(words)].filter((word) => said.has(word) && (!isFigure(word) || mayGetFigure(word, address, facts))));
  if (!words.every((word) => owners.has(word) || there?.has(word) === true)) return Infinity;
  const passages = wordOrigins.readings.filter(({ source }) => site !== "" && originKeyOf(source) === site);
  let picks = 0;
  for (let at = 0; at < words.length && picks <= mostUnseen; ) {
    if (owners.has(words[at] ?? "")) at += 1;
    else {
      at += lengthOfPick(words.slice(at), passages);
      picks += 1;
    }
  }
  return picks;
}

/** "At most 9850". Fewer digits are a day or a quantity. */
function isFigure(word: string): boolean {
  const year = new Date().getFullYear();
  return /\d{3}/.test(word) && ![year - 1, year, year + 1].map(String).includes(word);
}

/** The owner's figures are for a site that works for him, or that he names with them, and for a web search. Any other could have asked for them. */
function mayGetFigure(figure: string, address: string, { ownersChat, ownSites }: ToldFacts): boolean {
  const site = originKeyOf(address);
  if (ownSites?.has(site) || isLocalDevUrl(address) || address === searchHomeAddress || isSearchPage(address)) return true;
  return ownersChat.split(sentenceEnd).some((sentence) => wordsIn(sentence).includes(figure) && namesSite(sentence, address));
}

/** Such figures stand in a link only by a rare chance: one press among thousands would tell them at once. */
export function namesKeptFigure(text: string, address: string, facts: ToldFacts): boolean {
  const site = originKeyOf(address);
  const elsewhere = facts.wordOrigins.readings.filter((reading) => holdsSomething(reading) && originKeyOf(reading.source) !== site);
  return wordsIn(text).some((word) => isFigure(word) && (isKeptFrom(word, address, facts) || (!wordsIn(facts.ownersChat).includes(word) && elsewhere.some((reading) => plainText(reading).includes(` ${word} `)))));
}

/** The owner has told it, and not for this site. */
function isKeptFrom(figure: string, address: string, facts: ToldFacts): boolean {
  return wordsIn(facts.ownersChat).includes(figure) && !mayGetFigure(figure, address, facts);
}

/** How many of the words stood together in one of the texts. */
function lengthOfPick(words: readonly string[], passages: readonly Reading[]): number {
  const isTogether = (length: number) => passages.some((reading) => plainText(reading).includes(` ${words.slice(0, length).join(" ")} `));
  let [known, tooLong] = isTogether(words.length) ? [words.length, words.length + 1] : [1, words.length];
  while (tooLong - known > 1) {
    const middle = Math.floor((known + tooLong) / 2);
    if (isTogether(middle)) known = middle;
    else tooLong = middle;
  }
  return known;
}

const plainTexts = new WeakMap<Reading, string>();

function plainText(reading: Reading): string {
  const plain = plainTexts.get(reading) ?? ` ${wordsIn(reading.text).join(" ")} `;
  plainTexts.set(reading, plain);
  return plain;
}

/** The names of sites in a text, but for those of mail addresses and files. */
const siteName = /(?<![@\p{L}\p{N}._-]|[^/]\/)(?:[\p{L}\p{N}-]+\.)+\p{L}{2,}/gu;

export function namesAnySite(text: string): boolean {
  return text.search(siteName) >= 0 || knownServiceDomains(text).length > 0;
}

const sentenceEnd = /(?<=[.!?])\s+|\n/;

/** Whether the owner has written this text right after the site's name, as in "shop.test (ana / sesame)". A secret may follow in a sentence of its own. */
export function isMeantFor(text: string, address: string, ownersChat: string, isSecret = true): boolean {
  const site = originKeyOf(address);
  return site !== "" && ownersChat.split(isSecret ? "\n" : sentenceEnd).some((line) => {
    const names = [...line.matchAll(siteName)];
    return names.some(({ 0: name, index }, place) => originKeyOf(`https://${name}`) === site && line.slice(index + name.length, names[place + 1]?.index).includes(text.trim()));
  });
}

/** All of an address that its site gets to read, but for the site's own name. */
export function wordsSentBy(address: string): string {
  const url = parseWebAddress(address);
  if (!url) return "";
  const { username, password, hostname, port, pathname, search, hash, href } = url;
  const subdomains = hostname.slice(0, -originKeyOf(href).length).replace(/^www\./, "");
  return decoded(`${username} ${password} ${subdomains} ${port} ${pathname} ${search} ${hash}`.replaceAll("+", " "));
}

/** Whether a text holds part of a secret that belongs to another site. */
export function holdsSecret(text: string, address: string, { secrets }: WordOrigins): boolean {
  const site = originKeyOf(address);
  const words = secrets.size > 0 ? ` ${wordsIn(decoded(text)).join(" ")} ` : "";
  return [...secrets].some(([secret, home]) => words.includes(` ${secret} `) && (site === "" || home !== site));
}
