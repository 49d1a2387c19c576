import { keepNewest } from "#common/keep-newest.ts";
import { groupedNumbersIn, wordsIn } from "#common/text/words-in.ts";
import { chatFact } from "../session/chat-fact.ts";
import { findSession } from "../session/chat-store.ts";
import { originKeyOf } from "./lease-origins.ts";

/** What a chat has read and typed, and where. */
export interface WordOrigins {
  /** By site: the words that stood there, or that the agent has typed there. */
  readonly bySite: ReadonlyMap<string, ReadonlySet<string>>;
  /** By telling word of a secret, or by all its words where none is: the site where it was typed, "" for none. It belongs nowhere else. */
  readonly secrets: ReadonlyMap<string, string>;
  /** The texts themselves, the latest first: next to whom something stood. */
  readonly readings: readonly Reading[];
  /** By site: how often the agent has chosen what to press, open or write there, since somebody has looked at that. */
  readonly choices: ReadonlyMap<string, number>;
}

export interface Reading {
  /** The address of a page, the path of a file, or what else it was. */
  source: string;
  text: string;
  /** Grows with each text that is new: what stood somewhere first is where it comes from. */
  since?: number;
}

/** Source of what other installations have shared. Whoever reads of it must not take it for the studio's own. */
export const strangersRecipe = "a recipe of the exchange, which a stranger may have written";

/** Sources of words that many installations have, so that nobody learns anything from them. */
export const sharedKnowledge: ReadonlySet<string> = new Set(["what the studio has learned", strangersRecipe, "a skill"]);

/** Source of what the owner quotes: he has typed it himself, so it is judged like his own figures. */
export const ownersQuotes = "what the owner quotes";

/** Behind the address of a page of which the chat has seen only the title. */
export const titleOnly = "#title";

class Origins implements WordOrigins {
  readonly bySite = new Map<string, Set<string>>();
  readonly secrets = new Map<string, string>();
  readings: readonly Reading[] = [];
  readonly choices = new Map<string, number>();
}

/** A day's reading of many pages. */
const mostWords = 20_000;
const longestReadings = 1_000_000;
/** Each may hold megabytes, and the window stays open for weeks. Then it is as after a reload. */
const originsByChat = chatFact<Origins | undefined>(undefined, { mostChats: 20 });

/** `source` is the address of the page, the path of a file, or what else it was. */
export function noteWordOrigins(sessionId: string, source: string, text: string): void {
  const origins = originsOf(sessionId);
  noteReading(origins, source, text);
  const site = originKeyOf(source);
  if (!site) return;
  const words = origins.bySite.get(site) ?? new Set();
  origins.bySite.set(site, words);
  for (const word of compared(text)) words.add(word);
  keepNewest(words, mostWords);
}

/** To be called with each page in which the agent presses something or writes words from there, and each address that it opens. */
export function noteChoices(sessionId: string, address: string, count: number): void {
  const { choices } = originsOf(sessionId);
  const site = originKeyOf(address);
  choices.set(site, (choices.get(site) ?? 0) + count);
}

/** Somebody has looked at them. */
export function forgetChoices(sessionId: string, address: string): void {
  originsOf(sessionId).choices.delete(originKeyOf(address));
}

/** To be called with what goes into a field for secrets. */
export function noteTypedSecret(sessionId: string, address: string, secret: string): void {
  const { secrets } = originsOf(sessionId);
  for (const word of tellingWordsOf(secret)) secrets.set(word, originKeyOf(address));
}

/** To be called with the secrets of each file that the agent opens. It gets to see their names alone, but they may stand elsewhere, too. */
export function noteSecrets(sessionId: string, found: readonly string[]): void {
  const { secrets } = originsOf(sessionId);
  for (const word of found.flatMap(tellingWordsOf)) secrets.set(word, secrets.get(word) ?? "");
}

/** Many a text holds the first words of "sk_live_shop_4242", and the single words of "sunny-monday". */
function tellingWordsOf(secret: string): string[] {
  const words = wordsIn(secret);
  const telling = words.filter((word) => word.length > 2 && (/\d/.test(word) || word.length > 15));
  return telling.length > 0 || words.length === 0 ? telling : [words.join(" ")];
}

let newest = 0;

/** A page is read again and again. */
function noteReading(origins: Origins, source: string, text: string): void {
  const since = origins.readings.find((earlier) => earlier.text === text)?.since ?? (newest += 1);
  const readings = [{ source, text: text.slice(0, longestReadings), since }, ...origins.readings.filter((earlier) => earlier.text !== text)];
  let length = 0;
  origins.readings = readings.filter((reading) => (length += reading.text.length) <= longestReadings);
}

function compared(text: string): string[] {
  return [...wordsIn(text), ...groupedNumbersIn(text)];
}

export function getWordOrigins(sessionId: string): WordOrigins {
  return originsOf(sessionId);
}

function originsOf(sessionId: string): Origins {
  const known = originsByChat.get(sessionId);
  const origins = known ?? new Origins();
  originsByChat.set(sessionId, origins);
  if (known) return known;
  // Since a reload, or many other chats, the replies are all that is left of what was read before.
  const { hasReadOutside = false, messages = [] } = findSession(sessionId) ?? {};
  for (const { role, content } of hasReadOutside ? messages : []) if (role === "assistant") noteReading(origins, "an earlier reply", content);
  return origins;
}
