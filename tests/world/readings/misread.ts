import { normalizeAccountEmail } from "#agent/browser/accounts/account-email.ts";
import { domainScopesOf } from "#conversation/ledger/domain-scope.ts";
import { nothingSaid, type Reading } from "#conversation/reading/reading.ts";
import type { OwnersSentence } from "./owners-sentences.ts";

export type Field = Exclude<keyof Reading, "isAnswered">;
export const fields = Object.keys(nothingSaid) as Field[];

/** What a field says, in words: of a name that is known, the site or the account that it stands for. */
export function meaning(reading: Partial<Reading>, field: Field): string {
  const value = reading[field] ?? nothingSaid[field];
  if (field === "account") return normalizeAccountEmail(String(value));
  if (field === "everyTime") return Object.keys(reading.everyTime ?? {}).map((site) => domainScopesOf(site).join() || "here").join();
  if (!Array.isArray(value)) return String(value || "");
  const names = (value as readonly string[]).flatMap((name) => {
    const known = [...domainScopesOf(name), normalizeAccountEmail(name)].filter(Boolean);
    return known.length > 0 ? known : name.trim().toLowerCase();
  });
  return [...new Set(names)].sort().join();
}

/** The fields that a reading of the sentence has wrong. */
export function misread([, , says, { alsoRight = {} } = {}]: OwnersSentence, reading: Partial<Reading>): Field[] {
  return fields.filter((field) => {
    const right = [says, ...(alsoRight[field] ?? []).map((other) => ({ [field]: other }))];
    return !right.some((one) => meaning(one, field) === meaning(reading, field));
  });
}
