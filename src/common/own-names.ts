import { isRecord } from "./is-record.ts";

/** For records whose fields models name as they please: each field gets its own name, by what else it is called. */
export function withOwnNames(otherNames: Readonly<Record<string, readonly string[]>>): (record: unknown) => unknown {
  return (record) => {
    if (!isRecord(record)) return record;
    const named = Object.entries(otherNames).flatMap(([name, others]) => {
      const given = [name, ...others].find((some) => (record[some] ?? null) !== null);
      return given === undefined ? [] : [[name, record[given]]];
    });
    return { ...record, ...Object.fromEntries(named) };
  };
}
