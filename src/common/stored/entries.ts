import { z } from "zod";
import { isRecord } from "../is-record.ts";

interface UnreadEntry {
  place: string | number;
  entry: unknown;
  reason: string;
}

/** What was left out of a list, or of entries by name, because this version can't read it. */
const leftOut = new WeakMap<object, readonly UnreadEntry[]>();
/** Hardly ever is there any, and then nothing has to be looked through. */
let isAnyLeftOut = false;

/** A stored list, read entry by entry: one that this version can't read hides no other, and `withUnread` stores it again. */
export function entriesOf<Entry>(schema: z.ZodType<Entry>) {
  return z.array(z.unknown()).transform((stored) => {
    const { read, unread } = readEach([...stored.entries()], schema);
    return remember(read.map(([, entry]) => entry), unread);
  });
}

/** The same for entries that stand under their names. */
export function entriesByName<Entry>(schema: z.ZodType<Entry>) {
  const readable = z.array(schema);
  return z.custom<Record<string, unknown>>(isRecord, "expected entries by their names").transform((stored) => {
    // Mostly, all can be read, and a thousand take longer one by one.
    const entries = Object.values(stored);
    const all = readable.safeParse(entries);
    if (all.success && all.data.every((entry, place) => entry === entries[place])) return stored as Record<string, Entry>;
    if (all.success) return Object.fromEntries(Object.keys(stored).map((name, place) => [name, all.data[place] as Entry]));
    const { read, unread } = readEach(Object.entries(stored), schema);
    return remember(Object.fromEntries(read), unread);
  });
}

/** What to store in place of something that was `read`: the value, and the entries that could not be read, where they stood. */
export function withUnread<Value>(value: Value, read: unknown): Value;
export function withUnread(value: unknown, read: unknown): unknown {
  if (!isFilled(value) || !isFilled(read)) return value;
  const unread = leftOut.get(read) ?? [];
  if (Array.isArray(value)) {
    return unread.reduce<unknown[]>((list, { place, entry }) => list.toSpliced(Number(place), 0, entry), value);
  }
  const fields = Object.entries(value).map(([name, field]) => [name, withUnread(field, read[name])] as const);
  return Object.fromEntries([...unread.map(({ place, entry }) => [place, entry] as const), ...fields]);
}

/** Where something was left out, and why. */
export function unreadIn(read: unknown): string[] {
  if (!isAnyLeftOut || !isFilled(read)) return [];
  const here = (leftOut.get(read) ?? []).map(({ place, reason }) => `${place}: ${reason}`);
  if (Array.isArray(read)) return here;
  return [...here, ...Object.entries(read).flatMap(([name, field]) => unreadIn(field).map((text) => `${name}.${text}`))];
}

function readEach<Place extends string | number, Entry>(stored: readonly (readonly [Place, unknown])[], schema: z.ZodType<Entry>) {
  const read: (readonly [Place, Entry])[] = [];
  const unread: UnreadEntry[] = [];
  for (const [place, entry] of stored) {
    const result = schema.safeParse(entry);
    if (result.success) read.push([place, result.data]);
    else unread.push({ place, entry, reason: z.prettifyError(result.error) });
  }
  return { read, unread };
}

function remember<Entries extends object>(read: Entries, unread: readonly UnreadEntry[]): Entries {
  if (unread.length > 0) {
    leftOut.set(read, unread);
    isAnyLeftOut = true;
  }
  return read;
}

function isFilled(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null;
}
