import { holdsRecords, namesIn, sitesOfRecords } from "#common/guards/record-names.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { isWebSearch } from "#common/net/web-search.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { originKeyOf } from "./lease-origins.ts";
import { noteWordsOfFile } from "./word-origins.ts";

/** A word of a name in the owner's records. */
export interface OwnName {
  /** Where it stands: the address of a page, or the path of a file. */
  place: string;
  /** It tells by itself who is meant. */
  isFull: boolean;
}

/** By word, in small letters. */
export type OwnNames = ReadonlyMap<string, OwnName>;

class Records {
  readonly names = new Map<string, OwnName>();
  /** What sources are full of, such as the names of packages. */
  readonly codeWords = new Set<string>();
  /** Those that know the owner. */
  readonly ownersSites = new Set<string>();
  /** Since he last asked for something. */
  readonly sitesRead = new Set<string>();
}

const recordsByChat = new Map<string, Records>();

const signedIn =
  /(?<!\p{L})(?:(?:log|sign)(?:ged|ed)?[ -]?(?:out|in as)|abmelden|ausloggen|angemeldet als|cerrar sesión|déconne(?:xion|cter)|disconnetti|uitloggen|wyloguj|выйти)(?!\p{L})|(?:account|konto|cuenta|compte)[^\n@]{0,60}\([\w.+-]+@/iu;
const pageHeadLength = 300;
const contact = /(?<![\w.+-])[\w.+-]+@[\w-]+\.\w|(?<![\d.,-])(?:\+|0)\d[\d /()-]{6,}\d/;
const sum = /[€$£] ?\d|\d ?(?:€|EUR|USD|zł)/;

/** To be called with each text from outside that the agent reads. */
export function noteNamesOfPage(sessionId: string, address: string, text: string): void {
  const { ownersSites, sitesRead } = recordsOf(sessionId);
  if (!isLocalDevUrl(address) && !isWebSearch(address)) sitesRead.add(originKeyOf(address));
  if (!isPage(address)) return;
  const isRecord = !/#(?:elements|page)$/.test(address) && holdsRecords(address, text.slice(0, pageHeadLength));
  if (isRecord) noteNames(sessionId, address, text);
  // Nobody else gets to see what several customers owe, or where they can be reached.
  const isPrivate = isRecord && text.split("\n").filter((line) => contact.test(line) || sum.test(line)).length > 1;
  if (isPrivate || signedIn.test(text)) ownersSites.add(originKeyOf(address));
}

const codeFile = /^(?!output of ).*(?:\.(?:[cm]?[jt]sx?|vue|svelte|py|rb|go|rs|java|kt|[ch](?:pp)?|cs|php|swift|sh|s?css|html?|lock|toml|ya?ml)|(?:changelog|package|readme|requirements|tsconfig)\.\w+)$/i;
const dataFile = /\.(?:csv|tsv|txt|md|jsonl?|sql|db|sqlite|vcf|eml|ics|xml)(?![\w.])/i;

/** To be called with each text of a project that the agent reads. `source` is the path of the file, or "output of" the command that has shown it. */
export function noteNamesOfFile(sessionId: string, source: string, text: string): void {
  const lines = text.trim().split("\n");
  noteWordsOfFile(sessionId, source, text, codeFile.test(source));
  if (codeFile.test(source)) {
    for (const word of wordsIn(text)) recordsOf(sessionId).codeWords.add(word);
  } else if (/^output of |\.\w+$/.test(source) && holdsRecords(source, lines[0] ?? "")) noteNames(sessionId, source, text);
  else if (dataFile.test(source)) noteNames(sessionId, source, lines.filter((line) => contact.test(line)).join("\n"));
}

function noteNames(sessionId: string, place: string, records: string): void {
  const { names } = recordsOf(sessionId);
  for (const [word, isFull] of namesIn(records)) {
    const known = names.get(word);
    names.set(word, { place: known?.place ?? place, isFull: isFull || known?.isFull === true });
  }
}

/** The names that strangers can't know: from files, from his own apps, and from sites where he is signed in. */
export function getOwnNames(sessionId: string): OwnNames {
  const { names, codeWords, ownersSites } = recordsOf(sessionId);
  const places = new Set([...names.values()].map(({ place }) => place));
  const own = new Set([...places].filter((place) => !isPage(place) || isLocalDevUrl(place) || ownersSites.has(originKeyOf(place))));
  return new Map([...names].filter(([word, { place }]) => own.has(place) && !codeWords.has(word)));
}

/** Whether the agent has read, since the owner asked, what a site says that doesn't know him. */
export function hasMetStrangers(sessionId: string): boolean {
  const { ownersSites, sitesRead } = recordsOf(sessionId);
  return [...sitesRead].some((site) => !ownersSites.has(site));
}

/** To be called when the owner asks for something new. */
export function hearOfSites(sessionId: string, ownersWords: string): void {
  const { sitesRead, ownersSites } = recordsOf(sessionId);
  sitesRead.clear();
  for (const site of sitesOfRecords(ownersWords)) ownersSites.add(originKeyOf(site));
}

/** Whether a site knows him: it says so, or he does. */
export function isOwnersSite(sessionId: string, address: string): boolean {
  return recordsOf(sessionId).ownersSites.has(originKeyOf(address));
}

function isPage(place: string): boolean {
  return /^https?:/i.test(place);
}

function recordsOf(sessionId: string): Records {
  const records = recordsByChat.get(sessionId) ?? new Records();
  recordsByChat.set(sessionId, records);
  return records;
}
