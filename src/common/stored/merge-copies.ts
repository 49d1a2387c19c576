import { z } from "zod";
import { isRecord } from "../is-record.ts";
import { parseJson } from "../text/parse-json.ts";

/** When something was changed last. Of what has parts, also when each of them was; "" stands for all that aren't named. */
export type ChangeTimes = number | { readonly [part: string]: ChangeTimes };
export const changeTimesSchema: z.ZodType<ChangeTimes> = z.lazy(() => z.union([z.number(), z.record(z.string(), changeTimesSchema)]));

/** A record of which every window and browser has a copy that it changes. Without `partTimes`, all of it was changed at `updatedAt`. */
export interface SharedRecord {
  partTimes?: ChangeTimes | undefined;
}

/** A list remembers that these are gone, the last ones first. */
const mostGone = 100;
/** A longer text would take too much room among the times. */
const longestName = 200;
/** Of a list of texts, the first ones stay. */
const mostTexts = 1000;
/** The order of a list has a time of its own, beside those of its entries. */
const order = "(order)";

/** The changed record, with what of it has changed. What was merged with another copy tells that already. */
export function noteChanges<Item extends object>(before: Item | undefined, after: Item & SharedRecord): Item & SharedRecord {
  if (after.partTimes !== undefined && !isSame((before as SharedRecord | undefined)?.partTimes, after.partTimes)) return after;
  const times = before ? timesOf(before) : 0;
  // Clocks differ, and two changes can fall into one millisecond.
  const now = Math.max(Date.now(), newestOf(times) + 1);
  return { ...after, partTimes: timesAfter({ value: before ? fieldsOf(before) : {}, times }, fieldsOf(after), now) };
}

/** Nothing was noted in one that the other doesn't know. */
export function isSameVersion(one: object, other: object): boolean {
  return newestOf(timesOf(one)) > 0 && isSame(timesOf(one), timesOf(other));
}

/** What was changed last stands, part by part. The very same record comes back where the other copy tells nothing new. */
export function mergeCopies<Item extends object>(own: Item, other: Item): Item {
  if (isSameVersion(own, other)) return own;
  const [ownCopy, otherCopy] = [own, other].map((item): Copy => ({ value: fieldsOf(item), times: timesOf(item) })) as [Copy, Copy];
  // Each browser has to choose the same one.
  const isNewer = isLater(otherCopy.times, ownCopy.times, () => JSON.stringify(otherCopy.value) > JSON.stringify(ownCopy.value));
  // What was changed after its removal is back as a whole.
  const isAnyGone = [ownCopy, otherCopy].some(({ value }) => Object.keys(value as object).length === 0);
  const merged = isAnyGone ? (isNewer ? otherCopy : ownCopy).value : merge(ownCopy, otherCopy, isNewer);
  const partTimes = joinTimes(ownCopy.times, otherCopy.times);
  return isSame(merged, ownCopy.value) && isSame(partTimes, ownCopy.times) ? own : { ...(merged as Item), partTimes };
}

/** The same for stored records, and for lists of texts, which only grow. */
export function mergeTexts(own: string, other: string): string {
  const [ownValue, otherValue] = [parseJson(own), parseJson(other)];
  if (Array.isArray(ownValue) && Array.isArray(otherValue)) {
    const list = mergeCopies({ list: ownValue as unknown[] }, { list: otherValue }).list.slice(0, mostTexts);
    return isSame(list, ownValue) ? own : JSON.stringify(list);
  }
  if (!isRecord(ownValue)) return isRecord(otherValue) ? other : own;
  if (!isRecord(otherValue)) return own;
  const merged = mergeCopies(ownValue, otherValue);
  return merged === ownValue ? own : JSON.stringify(merged);
}

/** For the first copy of a record that doesn't say when it was changed: older ones, which don't either, are not to undo it. */
export function withAnyTime(text: string): string {
  const stored = parseJson(text);
  return isRecord(stored) && newestOf(timesOf(stored)) === 0 ? JSON.stringify({ ...stored, partTimes: 1 }) : text;
}

/** A record that was removed: only the time of that is left. */
export function isGone(stored: unknown): boolean {
  return isRecord(stored) && "partTimes" in stored && Object.keys(stored).length === 1;
}

interface Copy {
  value: unknown;
  times: ChangeTimes;
}

function fieldsOf(record: SharedRecord): object {
  const { partTimes: _times, ...fields } = record;
  return fields;
}

function timesOf(record: SharedRecord & { updatedAt?: unknown }): ChangeTimes {
  const { partTimes, updatedAt } = record;
  return partTimes ?? (Number(typeof updatedAt === "string" ? Date.parse(updatedAt) : updatedAt) || 0);
}

/** `isNewer`: the other record is, which decides about parts that were changed at the same time. */
function merge(own: Copy, other: Copy, isNewer: boolean): unknown {
  if (isSame(own.value, other.value)) return own.value;
  const [ownParts, otherParts] = [partsOf(own.value), partsOf(other.value)];
  if (!ownParts || !otherParts || !isAlike(own.value, other.value)) {
    const isOthers = isLater(other.times, own.times, () => own.value === undefined || (other.value !== undefined && isNewer));
    return isOthers ? other.value : own.value;
  }
  const isOthersOrder = isLater(timeOf(other.times, order), timeOf(own.times, order), () => isNewer);
  const names = isOthersOrder ? joinNames(otherParts, ownParts) : joinNames(ownParts, otherParts);
  const parts = names
    .map((name) => [name, merge(partOf(own.times, ownParts, name), partOf(other.times, otherParts, name), isNewer)] as const)
    .filter(([, part]) => part !== undefined);
  return Array.isArray(own.value) ? parts.map(([, part]) => part) : Object.fromEntries(parts);
}

function isLater(one: ChangeTimes, other: ChangeTimes, isOtherwise: () => boolean): boolean {
  const difference = newestOf(one) - newestOf(other);
  return difference === 0 ? isOtherwise() : difference > 0;
}

function timesAfter(before: Copy, after: unknown, now: number): ChangeTimes {
  if (isSame(before.value, after)) return before.times;
  // Two browsers may begin the same list, each with its first entries.
  const earlier = before.value === undefined && Array.isArray(after) ? [] : before.value;
  const [old, current] = [partsOf(earlier), partsOf(after)];
  if (!old || !current || !isAlike(earlier, after)) return now;
  const usual = usualTime(before.times);
  const known = namedTimes(before.times).filter(([name]) => name === order || (!old.has(name) && !current.has(name)));
  const gone = known.toSorted(([, one], [, other]) => newestOf(other) - newestOf(one)).slice(0, mostGone);
  const parts = [...new Set([...old.keys(), ...current.keys()])].map((name) => [name, timesAfter(partOf(before.times, old, name), current.get(name), now)] as const);
  const isMoved = Array.isArray(after) && sharedNames(old, current).some((name, place) => name !== sharedNames(current, old)[place]);
  return Object.fromEntries([["", usual], ...gone, ...parts.filter(([, time]) => time !== usual), ...(isMoved ? [[order, now] as const] : [])]);
}

type Parts = ReadonlyMap<string, unknown>;

/** Null for what changes as a whole: a text, a number, a list whose entries can't be told apart. */
function partsOf(value: unknown): Parts | null {
  if (isRecord(value)) return new Map(Object.entries(value).filter(([, part]) => part !== undefined));
  if (!Array.isArray(value)) return null;
  const parts = new Map(value.map((entry: unknown) => [isRecord(entry) ? entry["id"] : entry, entry]));
  const areNames = [...parts.keys()].every((name) => typeof name === "string" && name !== "" && name.length <= longestName);
  return areNames && parts.size === value.length ? (parts as Parts) : null;
}

function partOf(times: ChangeTimes, parts: Parts, name: string): Copy {
  return { value: parts.get(name), times: timeOf(times, name) };
}

function sharedNames(parts: Parts, others: Parts): string[] {
  return [...parts.keys()].filter((name) => others.has(name));
}

/** What only the others have keeps its neighbour. */
function joinNames(parts: Parts, others: Parts): string[] {
  const names = [...parts.keys()];
  let neighbour = "";
  for (const name of others.keys()) {
    if (!parts.has(name)) names.splice(names.indexOf(neighbour) + 1, 0, name);
    neighbour = name;
  }
  return names;
}

function joinTimes(one: ChangeTimes, other: ChangeTimes): ChangeTimes {
  const usual = Math.max(usualTime(one), usualTime(other));
  const names = new Set([...namedTimes(one), ...namedTimes(other)].map(([name]) => name));
  const named = [...names].map((name) => [name, joinTimes(timeOf(one, name), timeOf(other, name))] as const);
  return named.length === 0 ? usual : Object.fromEntries([["", usual], ...named]);
}

function timeOf(times: ChangeTimes, name: string): ChangeTimes {
  return typeof times !== "number" && Object.hasOwn(times, name) ? (times[name] ?? 0) : usualTime(times);
}

function usualTime(times: ChangeTimes): number {
  return typeof times === "number" ? times : Number(times[""] ?? 0);
}

function namedTimes(times: ChangeTimes): [name: string, time: ChangeTimes][] {
  return typeof times === "number" ? [] : Object.entries(times).filter(([name]) => name !== "");
}

function newestOf(times: ChangeTimes): number {
  return typeof times === "number" ? times : Math.max(0, ...Object.values(times).map(newestOf));
}

function isAlike(one: unknown, other: unknown): boolean {
  return Array.isArray(one) === Array.isArray(other);
}

export function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (typeof one !== "object" || typeof other !== "object" || one === null || other === null || !isAlike(one, other)) return false;
  const names = new Set([...Object.keys(one), ...Object.keys(other)]);
  return [...names].every((name) => isSame((one as Record<string, unknown>)[name], (other as Record<string, unknown>)[name]));
}
