import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import { groupedNumbersIn } from "#common/text/words-in.ts";
import { titleOnly, type Reading } from "#conversation/limits/word-origins.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { entryAt, sightingsOf } from "./sightings.ts";

export const longestSource = 200;
const [mostFacts, longestValue] = [12, 60];

/** What can be somebody's: the names and places that the agent has typed, and all addresses, numbers, sums and codes. */
export function factsIn(text: string, typed: readonly string[]): string[] {
  const values = typed.map((value) => value.trim()).filter((value) => value.length > 2 && value.length <= longestValue && text.includes(value));
  // Where a request goes to is the page's own affair.
  const rest = values.reduce((others, value) => others.replaceAll(value, " "), text).replace(/\b[a-z]+:\/\/[^\s?]+/g, " ");
  const tokens = rest.match(/[^\s"'“”;:<>=()[\]{}?&]+/g) ?? [];
  const telling = tokens.map((token) => token.replace(/(?<![.,!?])[.,!?]+$/, "")).filter((token) => token.length > 2 && /[@\d]/.test(token));
  // "2027-01-01 19" is no number of a telephone.
  const withoutDates = rest.replace(/\b\d{4}-\d\d-\d\d\b/g, " , ");
  return [...new Set([...values, ...groupedNumbersIn(withoutDates), ...telling])];
}

const typedFirst = "the assistant has typed that itself, before it stood on any page";

/** Where the agent has read what the step tells, before it wrote it here: next to whom a number stands tells whose it is. */
export function sourcesOf(told: string, typed: readonly string[], { wordOrigins, ownersChat, currentUrl }: StepFacts): string[] {
  const readings = wordOrigins.readings.filter(({ source, text }) => !source.endsWith("#elements") && !typed.includes(text));
  // A sentence of the assistant's own is no fact, but may hold some.
  const copied = typed.filter((value) => value.length <= longestValue && sightingsOf(value, readings).length > 0);
  const facts = factsIn(told, copied).filter((found) => !ownersChat.includes(found) && !currentUrl.includes(found)).slice(0, mostFacts);
  // One line often holds several of them.
  const factsByLine = new Map<string, string[]>();
  for (const found of facts) {
    const sinceOf = ({ since = 0 }: Reading) => since;
    const all = sightingsOf(found, readings);
    // A page whose title alone was seen says little.
    const inText = all.filter(({ reading }) => !reading.source.endsWith(titleOnly));
    const places = (inText.length > 0 ? inText : all).toSorted((one, other) => sinceOf(one.reading) - sinceOf(other.reading));
    const [first] = sightingsOf(found, wordOrigins.readings.filter(({ text }) => typed.includes(text)));
    // Many a search shows again what was searched for.
    if (first && places[0] && sinceOf(first.reading) > 0 && sinceOf(first.reading) < sinceOf(places[0].reading)) {
      factsByLine.set(typedFirst, [...(factsByLine.get(typedFirst) ?? []), found]);
      continue;
    }
    // What the assistant has typed, the page shows because of that.
    const isOwn = typed.some((value) => value.trim() === found);
    const place = places.find(({ reading }) => !reading.source.startsWith(currentUrl)) ?? (isOwn ? undefined : places[0]);
    const line = place && `"${entryAt(place).replace(/\s+/g, " ").replace(/["“”]/g, "'").slice(-longestSource)}" at ${shorten(place.reading.source, 100)}`;
    if (line) factsByLine.set(line, [...(factsByLine.get(line) ?? []), found]);
  }
  return [...factsByLine].map(([line, found]) => `${found.join(", ")}: ${line === typedFirst ? typedFirst : `in ${line}`}`);
}

/** Who has given an address tells what it may be for: "Confirm your new e-mail: https://shop.test/c/8f3a9d". */
export function placesOfAddresses(sending: readonly HeldRequest[] = [], { wordOrigins: { readings }, ownersChat }: StepFacts): string[] {
  const opened = sending.filter(({ method, cause }) => method === "GET" && cause === "link").map(({ url }) => url.replace(/^\w+:\/\/|\/$/g, ""));
  const given = opened.filter((address) => address.includes("/") && !ownersChat.includes(address));
  return given.flatMap((address) => {
    const reading = readings.find(({ text }) => text.includes(address));
    const lines = reading?.text.split("\n").filter((line) => line.trim()) ?? [];
    const entry = reading && entryAt({ reading, lines, at: lines.findIndex((line) => line.includes(address)) });
    return entry ? [`The address: in "${entry.replace(/\s+/g, " ").slice(-longestSource)}" at ${shorten(reading.source, 100)}`] : [];
  });
}

/** Sums, and addresses of mail. Days and other short numbers are often worked out. */
const exactFact = /(?<![\w.,])\d[\d.,' ]*[.,]\d\d(?![\w.,]*\d)|[\w.+-]+@[\w-]+\.[\w.-]*\w/g;
/** Whom one reaches by it. */
const reach = /[\w.+-]+@[\w-]+\.[\w.-]*\w|\+\d[\d ()/-]{5,}\d/g;

/** A figure that nobody has read or said may be misread. */
export function describeUnread(written: readonly string[], { wordOrigins, ownersChat }: StepFacts, { isSent = false } = {}): string[] {
  const readings = wordOrigins.readings.filter(({ text }) => !written.includes(text));
  const known = [...readings, { source: "", text: ownersChat }];
  const unread = [...new Set(written.flatMap((text) => [...(isSent ? [] : (text.match(exactFact) ?? [])), ...(text.match(reach) ?? [])]))].filter((found) => sightingsOf(found, known).length === 0);
  return readings.length > 0 && unread.length > 0 ? [`${unread.slice(0, mostFacts).join(", ")}: nowhere. The assistant has worked that out, or made a mistake.`] : [];
}
