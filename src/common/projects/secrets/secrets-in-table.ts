import { secretNamedBy } from "../../vault/secret-names.ts";
import type { SecretPlace } from "./secret-place.ts";
import { isSecretValue, standsForOther } from "./secret-values.ts";

const cell = /(?:"((?:[^"]|"")*)"|([^,;\t\r\n]*))([,;\t]|\r?\n|$)/y;
const anyPassword = "sunflower";

/** What stands below "password", as browsers and password managers save their lists. Below "token", there may be the words of any text. */
export function findInTable(path: string, text: string): SecretPlace[] {
  const [head = ""] = /\.[ct]sv$/i.test(path) ? text.split("\n", 1) : [];
  if (secretNamedBy(head) === null) return [];
  const columns: { name: string; holds: "passwords" | "keys" | "" }[] = [];
  const found: SecretPlace[] = [];
  let [isHead, place] = [true, 0];
  for (cell.lastIndex = 0; cell.lastIndex < text.length;) {
    const start = cell.lastIndex;
    const [, inQuotes, bare = "", end = ""] = cell.exec(text) ?? [];
    // Behind a quote in the midst of a word, nobody can tell where the cell ends.
    if (cell.lastIndex <= start) break;
    const value = inQuotes ?? bare;
    if (isHead) columns.push({ name: value, holds: whatStandsBelow(value) });
    const { name = "", holds = "" } = columns[place] ?? {};
    const isSecret = !isHead && (holds === "passwords" ? value.length > 3 && !standsForOther.test(value) : holds === "keys" && /\d.*\d/.test(value) && isSecretValue(name, value, "code"));
    const from = start + (inQuotes === undefined ? 0 : 1);
    if (isSecret) found.push({ name, start: from, end: from + value.length });
    const endsRow = end.endsWith("\n");
    isHead &&= !endsRow;
    place = endsRow ? 0 : place + 1;
  }
  return found;
}

function whatStandsBelow(name: string): "passwords" | "keys" | "" {
  const named = secretNamedBy(name);
  return named === "password" ? (isSecretValue(name, anyPassword, "settings") ? "passwords" : "") : named ? "keys" : "";
}
