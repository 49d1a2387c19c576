import { z } from "zod";
import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { setNewest } from "#common/keep-newest.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { WordOrigins } from "#conversation/limits/word-origins.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { pathWithoutChance } from "./known-readings.ts";
import { lettersAndDigits, partsOf } from "./request-parts.ts";

const placeSchema = z.object({
  place: z.string(),
  onlyCounts: z.boolean(),
  /** Also events such as "order.cancelled", which would cancel it at another place. */
  countsDeeds: z.boolean().optional(),
});

/**
 * Places that only count, measure or keep alive, as second looks have found: each event there has a name of its own. One that has ever got anything
 * else never becomes one.
 */
const places = storedRecord({ key: "daravor_counting_places_v1", schema: entriesOf(placeSchema), initial: [] });
const mostKept = 1000;

export function notePlace(request: HeldRequest, onlyCounts: boolean): void {
  const place = placeOf(request);
  const known = new Map(places.getState().map((each) => [each.place, each]));
  const before = known.get(place);
  const next = { place, onlyCounts: onlyCounts && before?.onlyCounts !== false, countsDeeds: before?.countsDeeds === true || namesDeed(request) };
  if (before?.onlyCounts === next.onlyCounts && before.countsDeeds === next.countsDeeds) return;
  setNewest(known, place, next, mostKept);
  places.update(() => [...known.values()]);
}

/** Whether a request only counts something, and tells nothing that the agent has typed, or read at another site. */
export function isCount(request: HeldRequest, typed: readonly string[], origins: WordOrigins): boolean {
  const place = placeOf(request);
  const known = places.getState().find((each) => each.place === place);
  return known?.onlyCounts === true && (known.countsDeeds === true || !namesDeed(request)) && !holdsTyped(request, typed) && !holdsReading(request, origins);
}

function placeOf({ method, url }: HeldRequest): string {
  return `${method} ${URL.parse(url)?.host ?? ""}${pathWithoutChance(url)}`;
}

const longestName = 60;

/** Another site that counts has no orders of the owner. */
function namesDeed(request: HeldRequest): boolean {
  const isName = (value: string) => value.length <= longestName && !/[\s/]/.test(value);
  return hasSameAccounts(request.url, request.page) && partsOf(request).parts.some(({ value }) => isName(value) && soundsLikeDeed(`http://page/${encodeURIComponent(value)}`));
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
