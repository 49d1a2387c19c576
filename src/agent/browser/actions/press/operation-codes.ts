import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { keepReadingName, knowsReadingName, pathWithoutChance } from "./known-readings.ts";
import { isCommonValue, isNameOfRecord } from "./part-kinds.ts";
import { partsOf, recordsIn, type Part } from "./request-parts.ts";

/**
 * Many a site is told by a number what to do: {"q": 12, "order": 5} shows the order, and {"q": 13, "order": 5} cancels it. Nobody can tell which number
 * that is. But behind one kind of button or link it stays the same. `label` is what was pressed, and `link` where that leads, if it is a link.
 */
export function isKnownCode(request: HeldRequest, label: string, link = ""): boolean {
  const codes = codesIn(request, link);
  return codes === "" || Boolean(request.isByItself) || knowsReadingName(nameOf(request, kindOf(label))) || knowsReadingName(nameOf(request, codes));
}

/** To be called with what a look has found to read only. */
export function keepCode(request: HeldRequest, label: string, link = ""): void {
  const codes = codesIn(request, link);
  if (codes === "") return;
  keepReadingName(nameOf(request, kindOf(label)));
  keepReadingName(nameOf(request, codes));
}

/** "" where a link of this kind can do no more with another number. */
export function codeKindOf(request: HeldRequest, label: string): string {
  return codesIn(request) && kindOf(label);
}

/** "" where there are none but those of the page in front, and of the record that the path or the pressed link names. What is asked in words says itself what it does. */
function codesIn(request: HeldRequest, link = ""): string {
  const { operations, parts } = partsOf(request);
  const told = `${request.page} ${URL.parse(request.url)?.pathname}`.split(/[^\p{L}\p{N}_-]+/u);
  const isTold = (value: string) => told.includes(value);
  // "loading1798781166904": what a word says is compared elsewhere.
  const numbers = parts.filter(({ value }) => withoutChance(value) !== value && !isCommonValue(value.replace(/^\p{L}+/u, "")));
  const ofLink = link ? partsOf({ url: link, body: "" }).parts : [];
  const isOfLink = ({ name, value }: Part) => request.cause === "link" || ofLink.some((other) => other.name === name && other.value === value);
  const codes = numbers.filter((part) => !isTold(part.value) && !(isNameOfRecord(part) && isOfLink(part)));
  // "/thread?t=7" has to name what it opens.
  const isRecord = request.cause === "link" && numbers.length === 1 && recordsIn(URL.parse(request.url)?.pathname ?? "").length === 0;
  return operations === "" && !isRecord ? codes.map(({ name, value }) => `${name}=${value}`).join("\n") : "";
}

const longestCommand = 3;

/** "Details of 5" is one with "Details of 6", and so are the rows of a list: no button has so long a name. */
function kindOf(label: string): string {
  return wordsIn(label).length > longestCommand ? "a row" : `behind ${label.replace(/\d+/g, "0")}`;
}

function nameOf(request: HeldRequest, by: string): string {
  const { method, url } = request;
  return `${URL.parse(url)?.host ?? ""}${pathWithoutChance(url)} ${checksumOf([method, ...partsOf(request).parts.map(({ name }) => name), by].join("\n"))} by code`;
}
