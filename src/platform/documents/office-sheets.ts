import { longestAttachedText } from "#common/attachment-limits.ts";

/** What an office file holds, by the names inside it. */
export type OfficeParts = ReadonlyMap<string, Document>;

/** Numbers of the formats for days and times that each workbook knows without saying so. */
const isKnownDateFormat = (id: number) => (id >= 14 && id <= 22) || (id >= 45 && id <= 47);
/** Day 0 of the usual calendar, which holds a 29 February 1900. */
const firstDay = Date.UTC(1899, 11, 30);
const firstDayOfOldMacs = Date.UTC(1904, 0, 1);

/** The sheets that can be seen, or those that can't, each with its name, a row a line, and tabs between the cells. */
export function readSheets(parts: OfficeParts, { areHidden = false } = {}): string {
  const book = parts.get("xl/workbook.xml");
  const files = new Map(all(parts.get("xl/_rels/workbook.xml.rels"), "Relationship").map((relation) =>
    [relation.getAttribute("Id"), (relation.getAttribute("Target") ?? "").replace(/^\/?(?:xl\/)?/, "xl/")]));
  const strings = all(parts.get("xl/sharedStrings.xml"), "si").map(wordsOf);
  const dateStyles = findDateStyles(parts.get("xl/styles.xml"));
  const zeroDay = /^(?:1|true)$/.test(all(book, "workbookPr")[0]?.getAttribute("date1904") ?? "") ? firstDayOfOldMacs : firstDay;

  return all(book, "sheet")
    .filter((sheet) => /hidden/i.test(sheet.getAttribute("state") ?? "") === areHidden)
    .map((sheet) => {
      const rows = all(parts.get(files.get(sheet.getAttribute("r:id")) ?? ""), "row");
      return `[Sheet "${sheet.getAttribute("name")}"]\n${readRows(rows)}`;
    })
    .join("\n\n");

  /** No more than anybody gets to read: a sheet may have a million. */
  function readRows(rows: readonly Element[]): string {
    const lines: string[] = [];
    let length = 0;
    for (const row of rows) {
      if (length > longestAttachedText) break;
      const line = readRow(row);
      length += line.length;
      lines.push(line);
    }
    return lines.join("\n");
  }

  function readRow(row: Element): string {
    const cells: string[] = [];
    let column = -1;
    for (const cell of all(row, "c")) {
      column = columnOf(cell) ?? column + 1;
      const text = readCell(cell);
      // A row that has a colour may have empty cells up to the 16,384th.
      if (text) cells[column] = text;
    }
    return Array.from(cells, (cell = "") => cell).join("\t");
  }

  function readCell(cell: Element): string {
    const value = all(cell, "v")[0]?.textContent ?? "";
    switch (cell.getAttribute("t")) {
      case "s":
        return strings[Number(value)] ?? "";
      case "inlineStr":
        return wordsOf(cell);
      case "b":
        return value === "1" ? "TRUE" : "FALSE";
      case "str":
      case "e":
      case "d":
        return value;
      default:
        return value && dateStyles.has(Number(cell.getAttribute("s"))) ? writeDate(Number(value), zeroDay) : value;
    }
  }
}

/** A workbook stores days as numbers. Only their style tells. */
function findDateStyles(styles: Document | undefined): Set<number> {
  const ownFormats = new Map(all(styles, "numFmt").map((format) => [Number(format.getAttribute("numFmtId")), format.getAttribute("formatCode") ?? ""]));
  const isDate = (id: number) => {
    const code = ownFormats.get(id);
    // Letters in quotes, colours and currencies stand for themselves.
    return code === undefined ? isKnownDateFormat(id) : /[dmyhs]/i.test(code.replace(/"[^"]*"|\\.|\[(?!h+\]|m+\]|s+\])[^\]]*\]/gi, ""));
  };
  const cellStyles = all(all(styles, "cellXfs")[0], "xf");
  return new Set(cellStyles.flatMap((style, index) => (isDate(Number(style.getAttribute("numFmtId"))) ? [index] : [])));
}

function writeDate(days: number, zeroDay: number): string {
  const date = new Date(zeroDay + Math.round(days * 86_400) * 1000);
  if (Number.isNaN(date.getTime())) return String(days);
  const [day = "", time = ""] = date.toISOString().slice(0, 16).split("T");
  if (days < 1) return time;
  return Number.isInteger(days) ? day : `${day} ${time}`;
}

/** From 0; "C12" stands in column 2. */
function columnOf(cell: Element): number | undefined {
  const letters = /^[A-Z]{1,3}/.exec(cell.getAttribute("r") ?? "")?.[0] ?? "";
  return letters ? [...letters].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1 : undefined;
}

/** Without the sounds that are written above Japanese words. */
function wordsOf(node: Element): string {
  return all(node, "t").filter((text) => text.parentElement?.localName !== "rPh").map((text) => text.textContent).join("").replace(/\s*\n\s*/g, " ");
}

function all(node: Document | Element | undefined, name: string): Element[] {
  return node ? [...node.getElementsByTagName("*")].filter(({ localName }) => localName === name) : [];
}
