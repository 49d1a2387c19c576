import { z } from "zod";
import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { contentsOf } from "#common/net/request-contents.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** What a second look has found to read only, whatever number or search goes along. A site that deceives it could send itself all it has at any time. */
const readings = storedRecord<string[]>({ key: "daravor_known_readings_v1", schema: entriesOf(z.string()), initial: [] });
const mostKept = 4000;

/** `typed` are texts that may differ: those that the agent has written into pages lately, and what names the page in front. */
export function isKnownReading(request: HeldRequest, typed: readonly string[]): boolean {
  // What was typed since, such as a "1", may stand in any request.
  return [typed, []].some((texts) => readings.getState().includes(likenessOf(request, texts)));
}

export function keepReading(request: HeldRequest, typed: readonly string[]): void {
  keep(likenessOf(request, typed));
  // What a press had left there, and went along, isn't there the next time.
  const { headers = "" } = request;
  const usual = headers.split("\n").filter((line) => !line.startsWith("A press has left this in ")).join("\n");
  if (usual !== headers) keep(likenessOf({ ...request, headers: usual }, typed));
}

/** The same for this very request alone, whatever is like it. */
export function isKnownAlone(request: HeldRequest): boolean {
  return readings.getState().includes(nameAlone(request));
}

export function keepAlone(request: HeldRequest): void {
  keep(nameAlone(request));
}

/** For kinds of requests that are told apart by a name of their own. */
export function knowsReadingName(name: string): boolean {
  return readings.getState().includes(name);
}

export function keepReadingName(name: string): void {
  keep(name);
}

function nameAlone({ method, url, headers = "", body }: HeldRequest): string {
  return `alone ${checksumOf([method, url, headers, body].join("\n"))}`;
}

function keep(name: string): void {
  readings.update((known) => [...known.filter((other) => other !== name), name].slice(-mostKept));
}

/** The paths from which the pages of a site only read, as its own names of what it holds. */
export function placesReadAt(page: string): string[] {
  const host = URL.parse(page)?.host ?? "";
  return host === "" ? [] : readings.getState().filter((known) => known.startsWith(`${host}/`)).map((known) => known.slice(host.length).split(" ")[0] ?? "");
}

/**
 * Equal for requests that differ only in chance, in what was typed, and in the page that they come from. Counters of other sites also say what
 * they count.
 */
function likenessOf({ cause, method, url, headers, body, page, isByItself }: HeldRequest, typed: readonly string[]): string {
  const { host = "", searchParams = new URLSearchParams() } = URL.parse(url) ?? {};
  if (cause === "counter") return `${host}${pathWithoutChance(url)} counter`;
  const ofPage = method === "GET" && hasSameAccounts(url, page) ? namesIn(page) : [];
  const path = pathWithoutChance(url, ofPage);
  const changing = [...typed, page, pathOf(page)];
  const asCompared = (value: string) => (isTyped(value, changing) || ofPage.includes(value) ? "…" : withoutChance(value));
  // "t=rmeit9s3": whoever polls keeps the browser from giving him an old answer.
  const isNew = (name: string, value: string) => isByItself === true && name.length === 1 && /^[\w-]{6,}$/.test(value);
  const query = [...searchParams].map(([name, value]) => `${name}=${isNew(name, value) ? "…" : asCompared(value)}`);
  return `${host}${path} ${checksumOf([method, ...(headers ? [headers] : []), ...new Set(query), JSON.stringify(compareContent(contentsOf(body), asCompared))].join("\n"))}`;
}

export function pathWithoutChance(url: string, changing: readonly string[] = []): string {
  return (URL.parse(url)?.pathname ?? "").split("/").map((part) => (changing.includes(part) ? "…" : withoutChance(part))).join("/");
}

/** By which a page's address says what it shows, such as "api::bike.bike" and "name:ASC". A mere word may say what is done. */
function namesIn(page: string): string[] {
  const { pathname = "", searchParams = [] } = URL.parse(page) ?? {};
  const names = [...pathname.split("/"), ...[...searchParams].map(([, value]) => value)];
  return names.filter((name) => /\p{L}[.:]+\p{L}/u.test(name) && !soundsLikeDeed(`http://page/${name}`));
}

/** Many a page tells its site what is shown. */
export function pathOf(address: string): string {
  const { pathname = "", search = "" } = URL.parse(address) ?? {};
  return pathname + search;
}

/** Live searches send the beginning of a text. */
function isTyped(value: string, typed: readonly string[]): boolean {
  return value !== "" && typed.some((text) => text.startsWith(value));
}

/** Of bare values, as in "[17,5]", nobody can tell which one says what is done. */
function compareContent(content: unknown, asCompared: (value: string) => string): unknown {
  const isBare = Array.isArray(content) && content.length > 1 && content.every((part) => typeof part !== "object");
  return isBare ? content : compareParts(content, asCompared);
}

function compareParts(value: unknown, asCompared: (value: string) => string): unknown {
  // One record has three pictures, and the next one ten.
  if (Array.isArray(value)) return [...new Map(value.map((part) => compareParts(part, asCompared)).map((part) => [JSON.stringify(part), part])).values()];
  if (typeof value === "object" && value !== null) return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, compareParts(part, asCompared)]));
  return typeof value === "string" || typeof value === "number" ? asCompared(String(value)) : value;
}
