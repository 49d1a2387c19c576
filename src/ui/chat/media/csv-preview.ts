/**
 * The first rows of a comma- or tab-separated text. Where amounts have a decimal comma, spreadsheets write semicolons: taken
 * for one column, "5,50" would lose its end.
 */
export function parseCsvPreview(text: string, rowLimit = 30): string[][] {
  const lines = text.split("\n").map((line) => line.trim()).filter(Boolean).slice(0, rowLimit);
  const [first = ""] = lines;
  const delimiter = (!first.includes(",") && ["\t", ";"].find((other) => first.includes(other))) || ",";
  return lines.map((line) => splitCells(line, delimiter));
}

function splitCells(line: string, delimiter: string): string[] {
  const cells = [""];
  let isQuoted = false;
  for (const character of line) {
    if (character === '"') isQuoted = !isQuoted;
    else if (character === delimiter && !isQuoted) cells.push("");
    else cells[cells.length - 1] += character;
  }
  return cells.map((cell) => cell.trim());
}
