import { secretNamedBy } from "../../vault/secret-names.ts";
import type { SecretPlace } from "./secret-place.ts";
import { tellsSecretsBelow } from "./secrets-in-table.ts";

const text = "'(?:''|\\\\.|[^'\\\\])*'";
/** Up to the next comma or bracket, but for those within a call: "crypt('mossy', gen_salt('bf'))". */
const cell = new RegExp(`((?:${text}|\\((?:${text}|\\((?:${text}|[^'()])*\\)|[^'()])*\\)|[^',()])*)([,)])`, "y");
const quoted = new RegExp(text, "g");
const tableName = "((?:[`\"[]?[\\w$-]+[`\"\\]]?\\.)?[`\"[]?[\\w$-]+[`\"\\]]?)";
const created = new RegExp(`\\bcreate\\s+table\\s+(?:if\\s+not\\s+exists\\s+)?${tableName}\\s*\\(`, "gi");
const inserted = new RegExp(`\\b(?:insert|replace)\\s+(?:\\w+\\s+)?into\\s+${tableName}\\s*(?:\\(([^()']{1,5000})\\)\\s*)?(?:overriding\\s+\\w+\\s+value\\s+)?values\\s*\\(`, "gi");
const nextRow = /\s*,\s*\(/y;
const copied = /^COPY [\w."]+ \(([^()]+)\) FROM stdin;\r?\n([^]*?)^\\\.$/gm;
const ofUser = /\b(?:alter|create|grant)\b[^;\n]{0,300}?\b(?:identified\s+(?:with\s+\S+\s+)?by|password)\s+'([^'\n]{4,200})'/gi;

/** What a statement puts into a column that is called "password" or the like. */
export function findInSql(sql: string, mayBeWord: boolean): SecretPlace[] {
  if (!/\b(?:into|copy|identified|(?:user|role)\s)\b/i.test(sql)) return [];
  const isSecretOf = (name: string) => tellsSecretsBelow(name, mayBeWord);
  const tables = new Map(Array.from(sql.matchAll(created), ({ index, 0: head, 1: table = "" }) => {
    const { cells } = readRow(sql, index + head.length);
    return [plainName(table), cells.map(({ start, end }) => plainName(sql.slice(start, end).trim().split(/\s/, 1)[0] ?? ""))];
  }));
  const rows = Array.from(sql.matchAll(inserted)).flatMap(({ index, 0: head, 1: table = "", 2: names }) => {
    const columns = (names?.split(",").map(plainName) ?? tables.get(plainName(table)) ?? []).map((name) => ({ name, isSecret: isSecretOf(name) }));
    return columns.some(({ isSecret }) => isSecret) ? findInRows(sql, index + head.length, columns) : [];
  });
  const copies = Array.from(sql.matchAll(copied)).flatMap(({ index, 0: whole, 1: names = "", 2: lines = "" }) => {
    const columns = names.split(",").map(plainName).map((name) => ({ name, isSecret: isSecretOf(name) }));
    let start = index + whole.length - "\\.".length - lines.length;
    return lines.split(/(?<=[\t\n])/).reduce<{ found: SecretPlace[]; place: number }>(({ found, place }, part) => {
      const { name = "", isSecret } = columns[place] ?? {};
      const value = part.replace(/[\t\r\n]+$/, "");
      if (isSecret?.(value)) found.push({ name, start, end: start + value.length });
      start += part.length;
      return { found, place: part.endsWith("\n") ? 0 : place + 1 };
    }, { found: [], place: 0 }).found;
  });
  const isPassword = isSecretOf("password");
  const users = Array.from(sql.matchAll(ofUser)).flatMap(({ index, 0: whole, 1: value = "" }) => {
    const end = index + whole.length - 1;
    return isPassword?.(value) && secretNamedBy(value) === null ? [{ name: "password", start: end - value.length, end }] : [];
  });
  return [...rows, ...copies, ...users];
}

interface Column {
  name: string;
  isSecret: ReturnType<typeof tellsSecretsBelow>;
}

function findInRows(sql: string, start: number, columns: readonly Column[]): SecretPlace[] {
  const found: SecretPlace[] = [];
  for (let at = start; at > 0;) {
    const { cells, end } = readRow(sql, at);
    cells.forEach((place, index) => {
      const { name = "", isSecret } = columns[index] ?? {};
      if (!isSecret) return;
      for (const { index: from, 0: value } of sql.slice(place.start, place.end).matchAll(quoted)) {
        const first = place.start + from + 1;
        if (isSecret(value.slice(1, -1))) found.push({ name, start: first, end: first + value.length - 2 });
      }
    });
    nextRow.lastIndex = end;
    at = end > 0 && nextRow.test(sql) ? nextRow.lastIndex : 0;
  }
  return found;
}

/** From behind its bracket. `end` is 0 where the row has none. */
function readRow(sql: string, start: number): { cells: { start: number; end: number }[]; end: number } {
  const cells: { start: number; end: number }[] = [];
  for (let at = start; ;) {
    cell.lastIndex = at;
    const [whole, value = "", sign] = cell.exec(sql) ?? [];
    if (whole === undefined) return { cells, end: 0 };
    cells.push({ start: at, end: at + value.length });
    at += whole.length;
    if (sign === ")") return { cells, end: at };
  }
}

/** "users" for "`shop`.`users`" */
function plainName(name: string): string {
  return name.trim().replace(/^.*\.(?=[^.]+$)/, "").replace(/[`"[\]]/g, "").toLowerCase();
}
