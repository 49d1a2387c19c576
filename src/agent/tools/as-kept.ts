/*
 * Fits new records to those already in a list, in field names and in kinds of values. It first
 * gathers the names in use with the types seen under each, then renames each new field to its
 * known spelling and converts its value where that name has had a single type. Whatever is
 * ambiguous or can't be read stays as written.
 */
import { nameToken } from "#common/text/name-token.ts";
import { typedPrice } from "#common/text/typed-number.ts";
import { writtenFlag } from "#common/written-flag.ts";

type Fields = Readonly<Record<string, unknown>>;

/** So begin codes and telephones, which would be others without it: "02139", "+49 151 1234". */
const beginsCode = /^\s*(?:\+|0\d)/;

/** New records as the others of their list are: an app's page reads no "Price" where it has written "price", and adds up no texts. */
export function asKept(records: readonly Fields[], others: readonly Fields[]): Record<string, unknown>[] {
  const kindsOf = kindsOfFields(others);
  return records.map((record) => {
    const nameOf = (written: string) => {
      // A name already in use is kept. Otherwise "Price" finds "price" if both give the same
      // token.
      const alike = kindsOf.has(written) ? [] : [...kindsOf.keys()].filter((name) => nameToken(name) === nameToken(written));
      const [known = written] = alike;
      // Two matches leave no clear choice, and a record that already has the known name would lose
      // one of its two values.
      return alike.length > 1 || Object.hasOwn(record, known) ? written : known;
    };
    return Object.fromEntries(Object.entries(record).map(([written, value]) => {
      const name = nameOf(written);
      return [name, inKind([...(kindsOf.get(name) ?? [])], value)];
    }));
  });
}

function kindsOfFields(records: readonly Fields[]): Map<string, Set<string>> {
  const kindsOf = new Map<string, Set<string>>();
  for (const [name, value] of records.flatMap((record) => Object.entries(record))) {
    if (name === "updatedAt") continue;
    const kinds = kindsOf.get(name) ?? new Set();
    // An empty value makes the name known but says nothing of its type.
    kindsOf.set(name, value === "" || value === null ? kinds : kinds.add(typeof value));
  }
  return kindsOf;
}

function inKind([kind, ...others]: readonly string[], value: unknown): unknown {
  // Mixed types in the list give no rule to follow.
  if (others.length > 0 || kind === typeof value) return value;
  if (kind === "string" && typeof value === "number") return String(value);
  if (typeof value !== "string") return value;
  if (kind === "boolean") return writtenFlag.safeParse(value.trim()).data ?? value;
  // In a list of numbers, "12" becomes 12, but "02139" stays text.
  const number = kind === "number" && !beginsCode.test(value) ? typedPrice(value) : Number.NaN;
  return Number.isNaN(number) ? value : number;
}
