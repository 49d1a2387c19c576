import { isRecord } from "#common/is-record.ts";

/** A stored record; null where damage has made it unreadable, so that it doesn't take the others along. */
export function readJsonRecord(text: unknown): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(String(text));
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
