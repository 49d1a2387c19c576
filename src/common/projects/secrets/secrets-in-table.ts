import { secretNamedBy } from "../../vault/secret-names.ts";
import type { SecretPlace } from "./secret-place.ts";
import { isOfChance, isSecretValue, standsForOther } from "./secret-values.ts";

const cell = /(?:"((?:[^"]|"")*)"|([^,;\t\r\n]*))([,;\t]|\r?\n|$)/y;
const anyPassword = "sunflower";

/** What stands below "password", as browsers and password managers save their lists. Below "token", there may be the words of any text. */
export function findInTable(path: string, text: string, mayBeWord: boolean): SecretPlace[] {
  const [head = ""] = /\.[ct]sv$/i.test(path) ? text.split("\n", 1) : [];
  if (secretNamedBy(head) === null) return [];
  const columns: { name: string; isSecret: ReturnType<typeof tellsSecretsBelow> }[] = [];
  const found: SecretPlace[] = [];
  let [isHead, place] = [true, 0];
  for (cell.lastIndex = 0; cell.lastIndex < text.length;) {
    const start = cell.lastIndex;
    const [, inQuotes, bare = "", end = ""] = cell.exec(text) ?? [];
    // Behind a quote in the midst of a word, nobody can tell where the cell ends.
    if (cell.lastIndex <= start) break;
    const value = inQuotes ?? bare;
    if (isHead) columns.push({ name: value, isSecret: tellsSecretsBelow(value, mayBeWord) });
    const { name = "", isSecret } = columns[place] ?? {};
    const from = start + (inQuotes === undefined ? 0 : 1);
    if (!isHead && isSecret?.(value)) found.push({ name, start: from, end: from + value.length });
    const endsRow = end.endsWith("\n");
    isHead &&= !endsRow;
    place = endsRow ? 0 : place + 1;
  }
  return found;
}

/** What tells of a value below this name whether it is a secret. Null where there is none. */
export function tellsSecretsBelow(name: string, mayBeWord: boolean): ((value: string) => boolean) | null {
  const named = secretNamedBy(name);
  if (named === null) return null;
  if (named === "password" && mayBeWord && isSecretValue(name, anyPassword, "settings")) return (value) => value.length > 3 && !standsForOther.test(value);
  // "password_hash", but not "password_hint"
  return (value) => /\d.*\d/.test(value) && (isSecretValue(name, value, "code") || (named === "password" && isSecretValue(name, value, "settings") && isOfChance(value)));
}
