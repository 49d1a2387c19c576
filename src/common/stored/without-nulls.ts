import { isRecord } from "../is-record.ts";

/** Some programs write null for what isn't there. */
export function withoutNulls(entry: unknown): unknown {
  return isRecord(entry) ? Object.fromEntries(Object.entries(entry).filter(([, value]) => value !== null)) : entry;
}
