const mostLinesOfCell = 50;

/** The first rows of a table as spreadsheets and banks write it. */
export function parseCsvPreview(text: string, rowLimit = 30): string[][] {
  const lines = joinCells(text.split("\n").map((line) => line.trim()).filter(Boolean)).slice(0, rowLimit);
  const [first = ""] = lines;
  const delimiter = delimiterOf(first);
  return lines.map((line) => splitCells(line, delimiter));
}

/** Where tabs or semicolons separate, commas still stand in amounts and before blanks: "29.12.2026;-5,50;Rent, Graz". */
function delimiterOf(line: string): string {
  const cellsOf = (text: string, delimiter: string) => splitCells(text, delimiter).length;
  const byComma = cellsOf(line.replace(/,(?=\s)|(?<=\d),(?=\d)/g, ""), ",");
  return ["\t", ";"].find((delimiter) => cellsOf(line, delimiter) > byComma) ?? ",";
}

/** Addresses and notes go over several lines, between quotes. A quote that stands for inches opens no cell. */
function joinCells(lines: readonly string[]): string[] {
  const joined: string[] = [];
  for (let index = 0; index < lines.length; index++) {
    let line = lines[index] ?? "";
    while (leavesCellOpen(line)) {
      const ahead = lines.slice(index + 1, index + 1 + mostLinesOfCell);
      const closing = ahead.findIndex((next) => /^(?:[^"]|"")*"\s*(?:[,;\t]|$)/.test(next));
      if (closing < 0) break;
      line = [line, ...ahead.slice(0, closing + 1)].join("\n");
      index += closing + 1;
    }
    joined.push(line);
  }
  return joined;
}

function leavesCellOpen(line: string): boolean {
  let opening = -1;
  let isQuoted = false;
  for (let at = line.indexOf('"'); at >= 0; at = line.indexOf('"', at + 1)) {
    // Two in a row stand for one in the text.
    if (!isQuoted && (opening < 0 || line[at - 1] !== '"')) opening = at;
    isQuoted = !isQuoted;
  }
  return isQuoted && /(?:^|[,;\t])\s*$/.test(line.slice(Math.max(0, opening - 10), opening));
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
