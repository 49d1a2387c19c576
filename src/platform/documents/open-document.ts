/** Columns and rows up to the sheet's end are told as repeated ones. */
const mostRepeated = 100;

/** The words of a letter, sheets or slides by LibreOffice, which stand in one part for all three. */
export function readOpenDocument({ documentElement }: Document): string {
  const body = [...documentElement.children].find(({ localName }) => localName === "body");
  return body ? textIn(body) : "";
}

function textIn(node: Element): string {
  const inside = () => [...node.children].map(textIn).join("");
  switch (node.localName) {
    case "p":
    case "h":
      return `${wordsIn(node)}\n`;
    case "table":
      return node.parentElement?.localName === "spreadsheet" ? `[Sheet "${attributeOf(node, "name")}"]\n${inside()}\n` : inside();
    case "table-row":
      return `${[...node.children].flatMap(readCell).join("\t").trimEnd()}\n`;
    case "page":
      return `[Slide "${attributeOf(node, "name")}"]\n${inside()}\n`;
    case "tracked-changes":
    case "notes":
    case "forms":
      return "";
    default:
      return inside();
  }
}

function readCell(cell: Element): string[] {
  const text = [...cell.children].map(textIn).join("").trim().replace(/\s*\n\s*/g, " ");
  const times = Number(attributeOf(cell, "number-columns-repeated")) || 1;
  return Array.from({ length: Math.min(times, mostRepeated) }, () => text);
}

/** Blanks in a row, tabs and new lines have elements of their own. */
function wordsIn(node: Element): string {
  return [...node.childNodes].map((child) => {
    if (!(child instanceof Element)) return (child.textContent ?? "").replace(/\s+/g, " ");
    switch (child.localName) {
      case "s":
        return " ".repeat(Math.min(Number(attributeOf(child, "c")) || 1, mostRepeated));
      case "tab":
        return "\t";
      case "line-break":
        return "\n";
      case "annotation":
      case "note-citation":
        return "";
      case "note":
        return ` (${wordsIn(child).trim()})`;
      default:
        return wordsIn(child);
    }
  }).join("");
}

function attributeOf(node: Element, name: string): string {
  return [...node.attributes].find((attribute) => attribute.name.split(":").at(-1) === name)?.value ?? "";
}
