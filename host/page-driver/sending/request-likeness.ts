import type { Protocol } from "devtools-protocol";
import { contentsOf } from "#common/net/request-contents.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { tellingHeaders } from "./telling-headers.ts";

export interface SentRequest {
  method: string;
  url: string;
  body: string;
  headers?: Protocol.Network.Headers | undefined;
}

/** A request taken apart: requests to other places, or with other text that has no fields, are never alike. */
export interface RequestParts {
  place: string;
  fields: unknown;
  sentAt: number;
}

export function placeOf({ method, url }: Pick<SentRequest, "method" | "url">): string {
  const { origin = "", pathname = "" } = URL.parse(url) ?? {};
  return `${method} ${origin}${pathname.split("/").map(withoutChance).join("/")}`;
}

export function partsOf(request: SentRequest): RequestParts {
  const { searchParams = [], pathname = "" } = URL.parse(request.url) ?? {};
  const contents = contentsOf(request.body);
  const hasFields = isObject(contents);
  return { place: [placeOf(request), tellingHeaders(request.headers), hasFields ? "" : request.body].join(" "), fields: [pathname.split("/"), [...searchParams], hasFields && contents], sentAt: Date.now() };
}

/**
 * The fields in which two requests differ, where those only hold another number, or another name made by chance. Null for requests that say
 * something else. `ignoresCodes`: nobody can mean anything by a code in the address.
 */
export function differencesOf(now: RequestParts, before: RequestParts, ignoresCodes = false): string[] | null {
  const compare = (value: unknown, other: unknown, field: string): string[] | null => {
    if (value === other) return [];
    if (isObject(value) && isObject(other)) {
      const names = Object.keys(value);
      if (names.length !== Object.keys(other).length) return null;
      const differences = names.map((name) => (name in other ? compare(Reflect.get(value, name), Reflect.get(other, name), `${field}/${name}`) : null));
      return differences.includes(null) ? null : differences.flatMap((fields) => fields ?? []);
    }
    if (isObject(value) || isObject(other)) return null;
    if (tellsTime(value, now.sentAt) && tellsTime(other, before.sentAt)) return [];
    if (ignoresCodes && field.startsWith("/1/") && areCodes(String(value), String(other))) return [];
    return signOf(value) === signOf(other) ? [field] : null;
  };
  return compare(now.fields, before.fields, "");
}

function isObject(value: unknown): value is object {
  return typeof value === "object" && value !== null;
}

/** A number is one with and without a minus, and as a text. */
function signOf(value: unknown): string {
  return withoutChance(String(value).replace(/^-(?=\d)/, ""));
}

/** Many a request bears a new one each time, so that no answer is an old one. Some have no number in them by chance. */
function areCodes(one: string, other: string): boolean {
  return one.length === other.length && /\d/.test(one + other) && [one, other].every((text) => /^[\w-]{6,}$/.test(text));
}

const minuteMs = 60_000;

/** Many a request says when it is sent. */
export function tellsTime(value: unknown, sentAt: number): boolean {
  const text = String(value);
  const time = /^\d{10}(?:\.\d+)?$/.test(text) ? Number(text) * 1000 : /^\d{13}(?:\.\d+)?$/.test(text) ? Number(text) : /^\d{4}-\d\d-\d\dT/.test(text) ? Date.parse(text) : NaN;
  return Math.abs(time - sentAt) < minuteMs;
}
