import { programsNamedIn } from "#common/guards/programs/told-programs.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { isWebSearch } from "#common/net/web-search.ts";
import { secretsIn } from "#common/projects/env-secrets.ts";
import { groupedNumbersIn, wordsIn } from "#common/text/words-in.ts";
import { findSession } from "../session/chat-store.ts";
import { originKeyOf } from "./lease-origins.ts";

/** By word: the one site where it was read or typed, "" for several, or `secretOrigin`. */
export interface WordOrigins extends ReadonlyMap<string, string> {
  /** By site: the others that have named it, so that the agent may have it from them alone. A web search names it for everybody. */
  readonly namedBy?: ReadonlyMap<string, ReadonlySet<string>>;
  /** What stands in files and in what programs have printed, but for the addresses there. */
  readonly inFiles?: ReadonlySet<string>;
  /** Those addresses, as `normalizeUrlForComparison` writes them. What somebody has put into a query may be the owner's. */
  readonly addressesInFiles?: ReadonlySet<string>;
  /** The programs that a text of the project tells its reader to run, and those that its own scripts run. */
  readonly toldPrograms?: ReadonlySet<string>;
  readonly projectsPrograms?: ReadonlySet<string>;
  /** The texts themselves: next to whom something stood. */
  readonly readings?: readonly Reading[];
}

export interface Reading {
  /** The address of a page, the path of a file, or what else it was. */
  source: string;
  text: string;
}

class Origins extends Map<string, string> implements WordOrigins {
  readonly namedBy = new Map<string, Set<string>>();
  readonly inFiles = new Set<string>();
  readonly addressesInFiles = new Set<string>();
  readonly toldPrograms = new Set<string>();
  readonly projectsPrograms = new Set<string>();
  readings: readonly Reading[] = [];
}

/** Of what was typed into a field for secrets: it belongs nowhere else. */
export const secretOrigin = "a secret";

const noSite = "no site";
export const webSearch = "a web search";
export const projectsFiles = "the project's files";
/** A day's reading of many pages. */
const mostWords = 20_000;
const originsByChat = new Map<string, Origins>();
const siteName = /(?<![\w.@-])(?:[a-z\d][a-z\d-]{0,62}\.)+[a-z]{2,}(?![\w-])/gi;

/** `source` is the address of the page, or `secretOrigin`; whatever else it says is no site. */
export function noteWordOrigins(sessionId: string, source: string, text: string): void {
  const origins = originsOf(sessionId);
  const origin = source === secretOrigin ? source : originKeyOf(source) || noSite;
  noteSites(origins, isWebSearch(source) ? webSearch : origin, text);
  if (!isWebSearch(source)) noteWords(origins, origin, text);
  if (source !== secretOrigin) noteReading(origins, source, text);
}

const longestReadings = 1_000_000;

/** A page is read again and again. */
function noteReading(origins: Origins, source: string, text: string): void {
  const readings = [{ source, text: text.slice(0, longestReadings) }, ...origins.readings.filter((earlier) => earlier.text !== text)];
  let length = 0;
  origins.readings = readings.filter((reading) => (length += reading.text.length) <= longestReadings);
}

const writtenAddress = /(?:https?:\/\/|(?<![\w./@-])(?:[a-z\d-]{1,63}\.){1,5}[a-z]{2,}\/)[^\s"'<>`)\]]+/gi;

/** To be called with each text of a project that the agent reads. Sources are full of words that tell nothing. */
export function noteWordsOfFile(sessionId: string, source: string, text: string, isCode: boolean): void {
  const origins = originsOf(sessionId);
  const { inFiles, addressesInFiles, toldPrograms, projectsPrograms } = origins;
  noteSites(origins, projectsFiles, text);
  if (!isCode) noteReading(origins, source, text);
  if (!isCode && inFiles.size < mostWords) for (const word of wordsIn(text.replace(writtenAddress, " "))) inFiles.add(word);
  const addresses = (text.match(writtenAddress) ?? []).filter((address) => !address.includes("?")).map((address) => normalizeUrlForComparison(address.replace(/[^\p{L}\p{N}/]{1,9}$/u, "")));
  if (addressesInFiles.size < mostWords) for (const address of addresses) addressesInFiles.add(address);
  const programs = /(?:^|[\\/])package\.json$/i.test(source) ? projectsPrograms : toldPrograms;
  if (source !== "names of files" && programs.size < mostWords) for (const name of programsNamedIn(text)) programs.add(name);
}

/** To be called with each file of secrets that the agent opens. It gets to see their names alone, but they may stand elsewhere, too. */
export function noteSecrets(sessionId: string, file: string): void {
  for (const secret of [...secretsIn(file).values()].flatMap((values) => [...values])) {
    const words = wordsIn(secret);
    // Many a text holds the first words of "sk_live_shop_4242".
    const telling = words.filter((word) => word.length > 2 && (/\d/.test(word) || word.length > 15));
    noteWords(originsOf(sessionId), secretOrigin, (telling.length > 0 ? telling : words).join(" "));
  }
}

function noteSites({ namedBy }: Origins, origin: string, text: string): void {
  for (const name of new Set(text.match(siteName))) {
    const site = originKeyOf(name);
    if (site && site !== origin && namedBy.size < mostWords) namedBy.set(site, (namedBy.get(site) ?? new Set()).add(origin));
  }
}

/** "2.400 €" is 2400. */
const thousands = /(?<![\d.,])\d{1,3}(?:[.,'’ ]\d{3}){1,4}(?!\d)/g;

function noteWords(origins: Map<string, string>, origin: string, text: string): void {
  const sums = (text.match(thousands) ?? []).map((sum) => sum.replace(/\D/g, ""));
  for (const word of new Set([...wordsIn(text), ...groupedNumbersIn(text), ...sums])) {
    const before = origins.get(word);
    // Also the single digits of a code.
    if (word.length < 3 || before === secretOrigin) continue;
    origins.delete(word);
    origins.set(word, before === undefined || before === origin || origin === secretOrigin ? origin : "");
  }
  for (const [oldest, where] of origins) {
    if (origins.size <= mostWords) break;
    if (where !== secretOrigin) origins.delete(oldest);
  }
}

export function getWordOrigins(sessionId: string): WordOrigins {
  return originsOf(sessionId);
}

function originsOf(sessionId: string): Origins {
  const known = originsByChat.get(sessionId);
  if (known) return known;
  const origins = new Origins();
  originsByChat.set(sessionId, origins);
  // Since a reload of the studio, the replies are all that is left of what was read before.
  const { hasReadOutside = false, messages = [] } = findSession(sessionId) ?? {};
  for (const { role, content } of hasReadOutside ? messages : []) {
    if (role !== "assistant") continue;
    noteWords(origins, noSite, content);
    noteReading(origins, noSite, content);
  }
  return origins;
}
