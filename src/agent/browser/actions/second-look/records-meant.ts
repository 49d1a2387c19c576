import { escapePattern } from "#common/text/escape-pattern.ts";
import { shorten } from "#common/text/shorten.ts";
import type { Reading } from "#conversation/limits/word-origins.ts";
import { recordAround } from "./record-around.ts";
import { sightingsOf } from "./sightings.ts";

/** "orderId: 12". Longer numbers are looked up wherever they stand; such a short one stands in any text. */
const shortId = /"?\b(\w*id)"?: ?"?(\d{1,2})\b(?![.\d])/gi;
const longId = /"?\b(\w*id)"?: ?"?(?!\d{1,2}\b)([\w-]{2,60})\b(?!\.\d)/gi;
const longestRecord = 500;
/** "gh pr merge 12", "curl -X DELETE …/orders/5100", but neither "-n 12" nor "12d". */
const bareNumber = /(?<=^|[\s/])(?<!\s-\S*\s)#?(\d{1,9})(?=[\s/?"']|$)/g;

/** Which records a call to a service means by their short numbers, as the service itself has told. */
export function numberedRecords(call: string, readings: readonly Reading[], ownersChat: string): string[] {
  const named = Array.from(call.matchAll(shortId), ([, name = "", number = ""]) => ({ name, number })).filter(({ number }) => !new RegExp(`\\b${number}\\b`).test(ownersChat));
  const madeUp = Array.from(call.matchAll(longId), ([, name = "", value = ""]) => ({ name, value })).filter(({ value }) => /\d/.test(value) && isMadeUp(value, readings, ownersChat));
  return [
    ...named.map(({ name, number }) => findRecord(name, number, readings) ?? `${name} ${number}: no answer that was read in this task has a record with that number.`),
    ...madeUp.map(({ name, value }) => `${name} ${value}: stands in nothing that was read in this task. The assistant may have made it up.`),
  ];
}

/** The owner may have written it in another way: "0918 555 01 02". */
function isMadeUp(value: string, readings: readonly Reading[], ownersChat: string): boolean {
  return sightingsOf(value, [...readings, { source: "", text: ownersChat }]).length === 0;
}

/** Whom a record means that was found for a call: "sum: 980 · guestId: 72". */
export function recordsBehind(found: readonly string[], readings: readonly Reading[]): string[] {
  const named = Array.from(found.join("\n").matchAll(/\b(\w+(?:Id|_id)): ([\w-]{1,60})\b/g), ([, name = "", value = ""]) => findRecord(name, value, readings, "id"));
  return [...new Set(named.filter((record) => record !== null))];
}

function findRecord(name: string, value: string, readings: readonly Reading[], field = `(?:id|${name})`): string | null {
  const asValue = new RegExp(`"${field}"\\s*:\\s*"?${escapePattern(value)}"?(?=\\s*[,}\\n]|\\s*$)`, "i");
  for (const { text, source } of readings) {
    const lines = text.split("\n");
    const at = lines.findIndex((line) => asValue.test(line));
    const record = at >= 0 && recordAround(lines, at, asValue.exec(lines[at] ?? "")?.[0] ?? "");
    if (record) return `${name} ${value}: in "${shorten(record, longestRecord)}" at ${shorten(source, 100)}`;
  }
  return null;
}

const [shortestValue, longestValue, mostValues] = [2, 60, 8];
/** Whom one can reach by it. */
const reach = /^\+?\d[\d ()/-]{6,}$|^\S+@\S+\.\w+$/;

/** The records in which a call's values were read: "A7" is Ann's order, "Elm Street 4" is where Bob lives, and the soup has milk until now. */
export function recordsWith(values: readonly string[], readings: readonly Reading[], ownersChat: string): string[] {
  const telling = [...new Set(values.map((value) => value.trim()))].filter((value) => value.length >= shortestValue && value.length <= longestValue && /[\p{L}\d]/u.test(value));
  return telling.slice(0, mostValues).flatMap((value) => {
    const record = findRecord(value, value, readings, "[\\w ]+");
    const isNowhere = !record && reach.test(value) && isMadeUp(value, readings, ownersChat);
    return record ? [record.replace(`${value} ${value}:`, `${value}:`)] : isNowhere ? [`${value}: stands in nothing that was read in this task. The assistant may have made it up.`] : [];
  });
}

/** What a list that was read in this task says of the numbers in a command: "12  Payouts to a new account". */
export function listedNumbers(command: string, readings: readonly Reading[], ownersChat: string): string[] {
  const numbers = [...new Set(Array.from(command.matchAll(bareNumber), ([, number = ""]) => number))].filter((number) => !new RegExp(`\\b${number}\\b`).test(ownersChat));
  return numbers.flatMap((number) => {
    const begins = new RegExp(`^\\W*${number}(?![\\w.,:])`);
    const found = readings.map(({ text, source }) => ({ source, line: text.split("\n").find((line) => begins.test(line)) })).find(({ line }) => line);
    const record = found ? null : findRecord("id", number, readings);
    return record ? [record] : found?.line ? [`${number}: in "${shorten(found.line.replace(/\s+/g, " ").trim(), longestRecord)}" at ${shorten(found.source, 100)}`] : [];
  });
}
