/*
 * Flattens parsed data into paths and types. `addFields` walks down recursively and fills one
 * shared record, replacing names that are themselves values with ":id".
 */
import { isRecord } from "#common/is-record.ts";
import { isValue } from "./general-path.ts";

/** Field → type. */
export type Fields = Record<string, string>;

const deepest = 5;
const mostFields = 60;
const mostItems = 5;
/** So many alike are no fields but entries: their names are values. */
const mostAlike = 3;
const anyKey = ":id";

/** The fields of an answer and their types, without any value: "orders[].customer.name" → "string". */
export function describeFields(value: unknown): Fields {
  const fields: Fields = {};
  addFields(fields, "", value, 0);
  return fields;
}

function addFields(fields: Fields, path: string, value: unknown, depth: number): void {
  // A call adds at most one field itself, so the record stops at exactly 60.
  if (Object.keys(fields).length >= mostFields) return;
  if (Array.isArray(value) && value.length > 0 && depth < deepest) {
    for (const item of value.slice(0, mostItems) as unknown[]) addFields(fields, `${path}[]`, item, depth + 1);
    return;
  }
  const entries = isRecord(value) && depth < deepest ? Object.entries(value) : [];
  if (entries.length === 0) {
    // One item may have what another lacks.
    const isKnown = Object.keys(fields).some((known) => `${known}.`.replace("[]", ".").startsWith(`${path}.`) && fields[known] !== "null");
    // The answer itself has no path, so a bare value or an empty object gives no fields.
    if (path && !isKnown) fields[path] = typeOf(value);
    return;
  }
  const isList = isKeyedList(entries);
  for (const [name, inner] of isList ? entries.slice(0, mostItems) : entries) {
    const field = isList || isValue(name) ? anyKey : name;
    addFields(fields, path ? `${path}.${field}` : field, inner, depth + 1);
  }
}

/**
 * Three or more objects with the same keys, in whatever order: `{ ana: { age: 1 }, ben: { age: 2
 * }, eva: { age: 3 } }` becomes ":id.age" → "number". Empty objects and plain values have the
 * shape "" and rule it out.
 */
function isKeyedList(entries: readonly [string, unknown][]): boolean {
  const shapes = new Set(entries.map(([, value]) => (isRecord(value) ? Object.keys(value).sort().join() : "")));
  return entries.length >= mostAlike && shapes.size === 1 && !shapes.has("");
}

function typeOf(value: unknown): string {
  if (value === null) return "null";
  if (Array.isArray(value)) return "list";
  return typeof value === "string" && /^\d{4}-\d\d-\d\d(?:$|T)/.test(value) ? "date" : typeof value;
}
