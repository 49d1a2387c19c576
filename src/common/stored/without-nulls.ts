import { isRecord } from "../is-record.ts";

/** Some programs write null for what isn't there. */
export function withoutNulls<Entry>(entry: Entry): Entry {
  return isRecord(entry) ? (Object.fromEntries(Object.entries(entry).filter(([, value]) => value !== null)) as Entry) : entry;
}
