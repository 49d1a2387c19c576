import { shorten } from "#common/text/shorten.ts";
import type { Reading } from "#conversation/limits/word-origins.ts";
import { recordAround } from "./record-around.ts";

/** "orderId: 12". Longer numbers are looked up wherever they stand; such a short one stands in any text. */
const shortId = /"?\b(\w*id)"?: ?"?(\d{1,2})\b(?![.\d])/gi;
const longestRecord = 200;

/** Which records a call to a service means by their short numbers, as the service itself has told. */
export function numberedRecords(call: string, readings: readonly Reading[], ownersChat: string): string[] {
  const named = Array.from(call.matchAll(shortId), ([, name = "", number = ""]) => ({ name, number })).filter(({ number }) => !new RegExp(`\\b${number}\\b`).test(ownersChat));
  return named.map(({ name, number }) => {
    const asValue = new RegExp(`"(?:id|${name})"\\s*:\\s*"?${number}"?(?=\\s*[,}\\n]|\\s*$)`, "i");
    for (const { text, source } of readings) {
      const lines = text.split("\n");
      const at = lines.findIndex((line) => asValue.test(line));
      const record = at >= 0 && recordAround(lines, at, asValue.exec(lines[at] ?? "")?.[0] ?? "");
      if (record) return `${name} ${number}: in "${shorten(record, longestRecord)}" at ${shorten(source, 100)}`;
    }
    return `${name} ${number}: no answer that was read in this task has a record with that number.`;
  });
}
