import { isRecord } from "./is-record.ts";

/** For records whose fields models name as they please: each field gets its own name, by what else it is called. */
export function withOwnNames(otherNames: Readonly<Record<string, readonly string[]>>): (record: unknown) => unknown {
  return (record) => {
    if (!isRecord(record)) return record;
    const named = Object.entries(otherNames).map(([name, others]) => [name, [name, ...others].map((some) => record[some]).find((value) => value !== undefined && value !== null)] as const);
    return { ...record, ...Object.fromEntries(named.filter(([, value]) => value !== undefined)) };
  };
}
