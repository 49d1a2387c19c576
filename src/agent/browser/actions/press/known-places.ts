import { z } from "zod";
import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { setNewest } from "#common/keep-newest.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { decoded } from "#common/text/decoded.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { WordOrigins } from "#conversation/limits/word-origins.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { pathWithoutChance } from "./known-readings.ts";
import { isCommonValue, isNameOfRecord } from "./part-kinds.ts";
import { lettersAndDigits, partsOf, type Part } from "./request-parts.ts";

const placeSchema = z.object({
  place: z.string(),
  onlyCounts: z.boolean(),
  /** Also events such as "order.cancelled", which would cancel it at another place. */
  countsDeeds: z.boolean().optional(),
  /** What it has been told of so far by single words, such as "viewed". */
  events: z.array(z.string()).optional(),
  /** The numbers that it has been told, as "page=1". */
  numbers: z.array(z.string()).optional(),
  onlyReads: z.boolean().optional(),
});

/**
 * What second looks have found of places: one that only counts, measures or keeps alive has a name of its own for each event. One that has ever got
 * anything else never becomes such a place, and so it is with those that only read.
 */
const places = storedRecord({ key: "daravor_counting_places_v1", schema: entriesOf(placeSchema), initial: [] });
const [mostKept, mostEvents] = [1000, 100];
/** What has had so many values is a measure, such as where somebody has clicked. */
const fewestOfMeasure = 3;

export function notePlace(request: HeldRequest, { reads, counts }: { reads: boolean; counts: boolean }): void {
  const place = placeOf(request);
  if (place === "") return;
  const known = new Map(places.getState().map((each) => [each.place, each]));
  const before = known.get(place);
  const onlyCounts = reads && counts && before?.onlyCounts !== false;
  const next = {
    place, onlyCounts, countsDeeds: before?.countsDeeds === true || namesDeed(request),
    events: onlyCounts ? [...new Set([...(before?.events ?? []), ...eventsIn(request)])].slice(-mostEvents) : [],
    ...(onlyCounts && hasSameAccounts(request.url, request.page) && { numbers: [...new Set([...(before?.numbers ?? []), ...numbersIn(request)])].slice(-mostEvents) }),
    onlyReads: reads && before?.onlyReads !== false,
  };
  if (JSON.stringify(before) === JSON.stringify(next)) return;
  setNewest(known, place, next, mostKept);
  places.update(() => [...known.values()]);
}

/**
 * Whether a request only counts something, and tells nothing that the agent has typed, or read at another site. `pressed`: what the page calls the button:
 * many a site counts clicks by that.
 */
export function isCount(request: HeldRequest, typed: readonly string[], origins: WordOrigins, pressed: readonly string[] = []): boolean {
  // Something that an earlier press has kept in the browser may leave with it.
  if (orderIn(request).includes("A press has left this in ")) return false;
  const known = findPlace(request);
  const isKnownEvent = known?.countsDeeds === true || !(namesDeed(request, pressed) || isNewOfRecord(request, known));
  return known?.onlyCounts === true && isKnownEvent && !holdsTyped(request, typed) && !holdsReading(request, origins);
}

/** Whether it goes to where all that somebody has looked at was only read. */
export function isForReader(request: HeldRequest): boolean {
  return findPlace(request)?.onlyReads === true;
}

function findPlace(request: HeldRequest): z.infer<typeof placeSchema> | undefined {
  const place = placeOf(request);
  return places.getState().find((each) => each.place === place);
}

/** "" for cookies: all of a site have one address. */
function placeOf(request: HeldRequest): string {
  const { method, url } = request;
  if (method === "COOKIE") return "";
  const order = orderIn(request);
  return `${method} ${URL.parse(url)?.host ?? ""}${pathWithoutChance(url)}${order && ` ${checksumOf(order)}`}`;
}

/** With another header, the same address may do anything; but another site that counts has no orders of the owner. */
function orderIn({ url, page, headers = "" }: HeldRequest): string {
  return hasSameAccounts(url, page) ? headers : "";
}

const longestName = 60;

function namesDeed(request: HeldRequest, pressed: readonly string[] = []): boolean {
  const names = pressed.map(lettersAndDigits);
  return eventsIn(request).some((event) => !names.includes(lettersAndDigits(event)) && soundsLikeDeed(`http://page/${encodeURIComponent(event)}`));
}

/**
 * Where a site hears of all that is done, "refunded" may be the order to do so: then it says of what, or how many, as in "parcel: 17". Some name even the deed
 * by a number.
 */
function isNewOfRecord(request: HeldRequest, { events = [], numbers = [] }: Partial<z.infer<typeof placeSchema>> = {}): boolean {
  if (!hasSameAccounts(request.url, request.page)) return false;
  const told = eventsIn(request);
  const isRecord = (part: Part) => !isCommonValue(part.value) && isNameOfRecord(part) && (isNumber(part) || /(?:^|\.)id$/.test(part.name));
  const isMeasure = (number: string) => numbers.filter((known) => nameIn(known) === nameIn(number)).length >= fewestOfMeasure;
  const hasNewNumber = numbersIn(request).some((number) => !numbers.includes(number) && !isMeasure(number));
  if (told.length === 0) return hasNewNumber && !request.isByItself;
  return told.some((event) => !events.includes(event)) && (hasNewNumber || partsOf(request).parts.some(isRecord));
}

function numbersIn(request: HeldRequest): string[] {
  return partsOf(request).parts.filter((part) => isNumber(part) && !isCommonValue(part.value)).map(({ name, value }) => `${name}=${value}`);
}

function isNumber({ value }: Part): boolean {
  return /^-?\d+(?:\.\d+)?$/.test(value);
}

function nameIn(number: string): string {
  return number.slice(0, number.lastIndexOf("="));
}

function eventsIn(request: HeldRequest): string[] {
  if (!hasSameAccounts(request.url, request.page)) return [];
  const isName = ({ value }: Part) => value.length <= longestName && /\p{L}/u.test(value) && !/[\s/]/.test(value) && withoutChance(value) !== "…";
  return partsOf(request).parts.filter(isName).map(({ value }) => value);
}

/** Shorter texts stand in many a request by chance. */
const [shortestText, shortestCode] = [4, 5];

function holdsTyped(request: HeldRequest, typed: readonly string[]): boolean {
  const signs = typed.map(lettersAndDigits).filter((text) => text.length >= shortestText);
  return signs.length > 0 && textsOf(request).some((text) => isUnreadable(text) || signs.some((sign) => lettersAndDigits(text).includes(sign.slice(0, longestSign))));
}

const longestSign = 12;

/** Numbers, and codes: words alone stand everywhere. */
function holdsReading(request: HeldRequest, { bySite }: WordOrigins): boolean {
  const here = originKeyOf(request.page);
  const codes = textsOf(request).flatMap(wordsIn).filter((word) => word.length >= shortestCode && /\d/.test(word) && !bySite.get(here)?.has(word));
  return codes.length > 0 && [...bySite].some(([site, words]) => site !== here && codes.some((code) => words.has(code)));
}

/** As it stands there, and what is written in base64. */
function textsOf({ url, body }: HeldRequest): string[] {
  const text = decoded(`${url} ${body}`.replaceAll("+", " "));
  const packed = `${decoded(url)} ${decoded(body)}`.match(/[\w+/-]{12,}/g) ?? [];
  return [text, ...packed.flatMap(unpacked)];
}

function unpacked(text: string): string[] {
  try {
    const bytes = Uint8Array.from(atob(text.replaceAll("-", "+").replaceAll("_", "/")), (sign) => sign.charCodeAt(0));
    return [new TextDecoder("utf-8", { fatal: true }).decode(bytes)];
  } catch {
    return [];
  }
}

/** Such as a packed text. */
function isUnreadable(text: string): boolean {
  return /(?![\s])[\p{Cc}\ufffd]/u.test(text);
}
