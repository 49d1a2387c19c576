import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { partsOf, recordsIn, type Part } from "./request-parts.ts";

/** "49.00" says the same as "49". */
export function asCompared(value: string): string {
  const plain = value.trim().toLowerCase().replace(/\s+/g, " ");
  return /^-?\d+(?:[.,]\d+)?$/.test(plain) ? String(Number(plain.replace(",", "."))) : plain;
}

const currencies: ReadonlySet<string> = new Set(Intl.supportedValuesOf("currency"));
const emptyValues: ReadonlySet<string> = new Set(["", "false", "null"]);

/** What stands in many a request, whatever it is about. */
export function isCommonValue(value: string): boolean {
  return emptyValues.has(value) || isNow(value) || currencies.has(value.toUpperCase());
}

/** Many a page asks each minute. */
const lately = 2 * 60_000;

/** Many a request says when it was sent, or the one before it. */
function isNow(value: string): boolean {
  const time = /^\d{13}$/.test(value) ? Number(value) : /^\d{10}$/.test(value) ? Number(value) * 1000 : /^\d{4}-\d\d-\d\dT/.test(value) ? Date.parse(value) : NaN;
  return Math.abs(time - Date.now()) < lately;
}

/** An address of mail, or a telephone. */
export function isSomebody({ value }: Part): boolean {
  return /\S@\S|^\+\d/.test(value);
}

export function isNameOfRecord({ name, value }: Part): boolean {
  return (withoutChance(value) === "…" && /^[\w-]+$/.test(value)) || (/(?:(?:^|[._-])u?id|[a-z]I[dD])$/.test(name) && /^\d+$/.test(value));
}

/** The records that a request names. A code in the body may be nothing but that of the request itself. */
export function recordsOf(request: HeldRequest): string[] {
  const { path, parts } = partsOf(request);
  return [...recordsIn(path), ...parts.filter((part) => /^\d+$/.test(part.value) && isNameOfRecord(part)).map(({ value }) => value)];
}
