import { isRecord } from "#common/is-record.ts";
import { withUnread } from "#common/stored/entries.ts";

/** Settings as some version of the program stored them. */
export type StoredFields = Readonly<Record<string, unknown>>;

/**
 * What to store after a change. Whatever the change left alone stays as it was stored, so that
 * another version of the program finds even what this one can't read.
 */
export function applyChange(stored: unknown, before: unknown, after: unknown): unknown {
  if (stored !== undefined && Object.is(before, after)) return stored;
  if (!isRecord(stored) || !isRecord(before) || !isRecord(after)) return withUnread(after, before);
  const names = Object.keys({ ...stored, ...after });
  return Object.fromEntries(names.map((name) => [name, applyChange(stored[name], before[name], after[name])]));
}
