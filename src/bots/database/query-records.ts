import type { BotDbRecordEntry } from "#common/bots/bot-database.ts";
import { typedPrice } from "#common/text/typed-number.ts";
import { withIsoDays } from "#common/text/with-iso-days.ts";

export interface RecordQuery {
  includeDeleted?: boolean | undefined;
  /** Fields with the values that they must have. An empty text asks for nothing. */
  filter?: Readonly<Record<string, unknown>> | undefined;
  search?: string | undefined;
  /** A field and "ASC" or "DESC". */
  sortBy?: string | undefined;
}

/** The entries that are asked for, in their order. */
export function queryRecords(
  entries: Iterable<BotDbRecordEntry>,
  { includeDeleted = false, filter = {}, search = "", sortBy = "updatedAt DESC" }: RecordQuery,
): BotDbRecordEntry[] {
  const wanted = Object.entries(filter).filter(([, value]) => value !== undefined && value !== null && value !== "");
  const words = search.trim().toLowerCase();
  const found: BotDbRecordEntry[] = [];
  for (const entry of entries) {
    if (entry.deleted && !includeDeleted) continue;
    if (!jsonHolds(entry.searchText, words)) continue;
    if (wanted.every(([field, value]) => entry.record[field] === value)) found.push(entry);
  }
  return found.sort(orderBy(sortBy));
}

/** Whether a record's JSON holds them, in small letters: a size such as 24" stands there as 24\". */
export function jsonHolds(json: string, words: string): boolean {
  return json.includes(words) || (/["\\]/.test(words) && json.includes(JSON.stringify(words).slice(1, -1)));
}

/** Records without the field come last, whatever the direction; of equal ones the latest comes first. */
function orderBy(sortBy: string): (one: BotDbRecordEntry, other: BotDbRecordEntry) => number {
  // Models also write "price ASC, name ASC".
  const [field = "", direction = ""] = sortBy.trim().split(/[\s,]+/);
  const sign = direction.toUpperCase() === "ASC" ? 1 : -1;
  return (one, other) => {
    const value = valueOf(one, field);
    const otherValue = valueOf(other, field);
    const order = value === null || otherValue === null
      ? Number(value === null) - Number(otherValue === null)
      : sign * compare(value, otherValue);
    return order || other.updatedAt - one.updatedAt;
  };
}

/** Null also for a field that was left empty. A deleted record keeps the time at which its fields were changed last. */
function valueOf({ record, updatedAt }: BotDbRecordEntry, field: string): {} | null {
  if (field === "updatedAt") return updatedAt;
  return record[field] === "" ? null : (record[field] ?? null);
}

/** Numbers stand before words. What is typed into an app's fields comes as text, where "12.00" would stand before "9.50". */
function compare(one: {}, other: {}): number {
  const [number, otherNumber] = [numberOf(one), numberOf(other)];
  const isWord = Number.isNaN(number);
  if (isWord !== Number.isNaN(otherNumber)) return isWord ? 1 : -1;
  return isWord ? alphabet.compare(wordOf(one), wordOf(other)) : Math.sign(number - otherNumber);
}

/** "Österreich" stands beside "Oman", and "Table 10" behind "Table 9". */
const alphabet = new Intl.Collator(undefined, { numeric: true });

/** Else "02.01.2027" would stand before "31.12.2026". */
function wordOf(value: {}): string {
  return withIsoDays(String(value));
}

function numberOf(value: {}): number {
  return typeof value === "string" ? typedPrice(value) : Number(value);
}
