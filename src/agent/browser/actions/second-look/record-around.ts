import { middleCut } from "#common/text/middle-cut.ts";
import { oneLine } from "#common/text/one-line.ts";

const mostFields = 8;
const longestValue = 60;
/** "… if you answer by Friday": of a long text, the end often tells most. */
const ofLongText = { head: 100, tail: 160, note: () => " … " };
const mostLongTexts = 2;
/** Longer records tell nothing in a few words. */
const furthest = 20_000;

/**
 * What a service's answer says of the record in which a value stands: the short fields of the innermost object around it. The lines beside the value
 * may be the next record's. "" where it stands in no such object.
 */
export function recordAround(lines: readonly string[], line: number, value: string): string {
  const text = lines.join("\n");
  const start = lines.slice(0, line).reduce((length, { length: own }) => length + own + 1, 0);
  const at = start + Math.max(0, lines[line]?.toLowerCase().indexOf(value.toLowerCase()) ?? 0);
  const from = borderOf(text, at, -1);
  const to = borderOf(text, at, 1);
  if (from < 0 || to < 0) return "";
  try {
    const record = Object.entries(JSON.parse(text.slice(from, to + 1)) as Record<string, unknown>);
    // "customer": { "name": "Bo Kim" }
    const within = record.flatMap(([name, field]) => (isObject(field) ? Object.entries(field).map(([inner, value]) => [`${name} ${inner}`, value] as const) : []));
    // "allergens": ["milk", "nuts"]
    const lists = record.flatMap(([name, field]) => (Array.isArray(field) && field.every((item) => typeof item === "string" || typeof item === "number") ? [[name, field.join(", ")] as const] : []));
    const fields = [...record, ...within, ...lists].filter(([, field]) => /^(?:string|number|boolean)$/.test(typeof field));
    const short = fields.filter(([, field]) => String(field).length <= longestValue).slice(0, mostFields);
    const long = fields.filter(([, field]) => String(field).length > longestValue).slice(0, mostLongTexts);
    return [...short, ...long].map(([name, field]) => `${name}: ${middleCut(oneLine(String(field)), ofLongText)}`).join(" · ");
  } catch {
    return "";
  }
}

function isObject(value: unknown): value is object {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** A brace in a text of the record leads to no whole object, and then nothing is said. */
function borderOf(text: string, start: number, step: 1 | -1): number {
  const [own, other] = step > 0 ? ["}", "{"] : ["{", "}"];
  let depth = 0;
  for (let at = start; at >= 0 && at < text.length && Math.abs(at - start) < furthest; at += step) {
    if (text[at] === own && depth-- === 0) return at;
    if (text[at] === other) depth += 1;
  }
  return -1;
}
