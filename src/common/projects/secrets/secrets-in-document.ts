import { secretNamedBy } from "../../vault/secret-names.ts";
import type { SecretPlace } from "./secret-place.ts";
import { isSecretValue } from "./secret-values.ts";
import { tellsSecretsBelow } from "./secrets-in-table.ts";

/** Files of which only the words are read, with a row a line, and tabs between the cells. */
export const documentEnding = /\.(?:pdf|doc[xm]|xls[xm]|ppt[xm]|od[tsp])$/i;

const newSheet = /^\[(?:Sheet|Slide) /;
/** In letters. What is longer speaks of something. */
const longestHeading = 40;
/** "Password changed on" */
const day = /^\d{4}-\d\d-\d\d/;

/** "Ski pass", "Pin": what has no number there is none that opens anything. */
const mayBeThing = /\p{L} pass$|^(?:pin|tan)$/iu;

interface Column {
  heading: string;
  isSecret: (value: string) => boolean;
}

/** What stands below "Mot de passe (Wi-Fi)", or beside it. A title may stand above the table, and other tables behind it. */
export function findInDocument(path: string, text: string): SecretPlace[] {
  if (!documentEnding.test(path)) return [];
  const found: SecretPlace[] = [];
  const columns = new Map<number, Column>();
  let [start, width, isSheet, beginsTable] = [0, 0, false, true];
  for (const line of text.split("\n")) {
    const cells = line.split("\t");
    const isRow = cells.filter((cell) => cell.trim()).length > 1;
    isSheet ||= newSheet.test(line);
    // In a sheet, the rows go on below each other, whatever is left empty between them.
    if (newSheet.test(line) || (isRow && beginsTable && !isSheet && cells.length > width)) columns.clear();
    let place = start;
    for (const [index, cell] of cells.entries()) {
      const column = columns.get(index);
      const label = cells[index - 1] ?? "";
      const isSecret = (column && cell !== column.heading && column.isSecret(cell)) || isBesideLabel(label, cell, cells.length === 2);
      if (isSecret) found.push({ name: column?.heading ?? label, start: place, end: place + cell.length });
      place += cell.length + 1;
    }
    if (isRow && beginsTable) {
      const headings = cells.flatMap((cell, index) => columnBelow(cell, index > 0).map((column) => [index, column] as const));
      for (const [index, column] of headings) columns.set(index, column);
      if (headings.length > 0) width = cells.length;
    }
    beginsTable = !isRow;
    start += line.length + 1;
  }
  return found;
}

/** Lists begin with whose password it is. Where the first column names one, the value mostly stands beside it. */
function columnBelow(heading: string, mayBeWord: boolean): Column[] {
  const isSecret = tellsSecretsBelow(plainNameOf(heading), mayBeWord);
  return isSecret ? [{ heading, isSecret: (value) => !day.test(value) && mayStandFor(heading, value) && isSecret(value) }] : [];
}

function isBesideLabel(label: string, value: string, isPair: boolean): boolean {
  const name = plainNameOf(label);
  return name !== "" && mayStandFor(label, value) && isSecretValue(name, value, isPair ? "settings" : "code");
}

function mayStandFor(heading: string, value: string): boolean {
  return /\d/.test(value) || !mayBeThing.test(heading);
}

/** People write more than a program's names: "Passwort (neu)". */
function plainNameOf(heading: string): string {
  const named = heading.length <= longestHeading ? secretNamedBy(heading) : null;
  return named === "password" ? "password" : named === "key" ? "token" : "";
}
