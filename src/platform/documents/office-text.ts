/*
 * Gets the words out of office files by unpacking the wanted XML parts of the archive into
 * documents, keyed by their names, and walking their elements. Both exported functions go through
 * unpack and then readSeen, which picks the reader by the parts it finds; the fuller one unpacks
 * more parts and adds what readSeen leaves out. Texts are tidied and held to the length that an
 * attachment may have. An archive that cannot be opened gives an empty map, and so an empty text.
 */
import { strFromU8, unzipSync } from "fflate";
import { longestAttachedText } from "#common/attachment-limits.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { readSheets, type OfficeParts } from "./office-sheets.ts";
import { readOpenDocument } from "./open-document.ts";

/** In bytes, unpacked. */
const largestPart = 60_000_000;
/**
 * The .rels ending is there for workbooks: readSheets needs xl/_rels/workbook.xml.rels to get from
 * a sheet to its file.
 */
const wantedPart = /^(?:content|word\/document|xl\/.+|ppt\/slides\/slide\d+)\.xml(?:\.rels)?$/;
const partBeside = /^(?:word\/(?:comments|endnotes|footer\d*|footnotes|header\d*)|xl\/comments\d*|ppt\/notesSlides\/notesSlide\d+)\.xml$/;
/**
 * Some of these stand in the main part itself, such as delText in a letter, which textOf passes
 * over because it has no child elements.
 */
const hiddenWords = /^(?:annotation|delText|notes|threadedComment|tracked-changes)$/;

/** The words of a text document, a workbook or slides, as their owner sees them. "" for any other file. */
export function readOfficeText(bytes: Uint8Array): string {
  return readSeen(unpack(bytes, wantedPart));
}

/** With what he may overlook there: hidden sheets, comments, deleted lines. Whoever gets the file can read them. */
export function readAllOfficeText(bytes: Uint8Array): string {
  // Each pattern brings its own ^ and $, so the two can be joined with a bar.
  const parts = unpack(bytes, new RegExp(`${wantedPart.source}|${partBeside.source}`));
  const beside = [...parts].flatMap(([name, { documentElement }]) => [
    ...(partBeside.test(name) ? [textOf(documentElement)] : []),
    ...[...documentElement.getElementsByTagName("*")].flatMap(({ localName, textContent }) => (hiddenWords.test(localName) ? textContent : [])),
  ]);
  // Tidied apart from the seen words, so that a long letter can't push the hidden ones out.
  const hidden = tidy([...beside, parts.has("xl/workbook.xml") ? readSheets(parts, { areHidden: true }) : ""].join("\n"));
  return [readSeen(parts), hidden && `[Beside that, or hidden]\n${hidden}`].filter(Boolean).join("\n");
}

function readSeen(parts: OfficeParts): string {
  const letter = parts.get("word/document.xml");
  if (letter) return tidy(textOf(letter.documentElement));
  const ofLibreOffice = parts.get("content.xml");
  if (ofLibreOffice) return tidy(readOpenDocument(ofLibreOffice));
  if (parts.has("xl/workbook.xml")) return tidy(readSheets(parts));
  const slides = [...parts].filter(([name]) => name.startsWith("ppt/slides/slide"));
  // Compared by number, so that slide10 comes after slide2. The heading counts places, not the
  // numbers in the names.
  const inOrder = slides.toSorted(([one], [other]) => one.localeCompare(other, "en", { numeric: true }));
  return tidy(inOrder.map(([, slide], index) => `[Slide ${index + 1}]\n${textOf(slide.documentElement)}`).join("\n"));
}

function unpack(bytes: Uint8Array, wanted: RegExp): OfficeParts {
  try {
    // The filter runs before a part is unpacked, so one that is too large is left out like one
    // that nobody wants.
    const files = unzipSync(bytes, { filter: ({ name, originalSize }) => wanted.test(name) && originalSize < largestPart });
    const parser = new DOMParser();
    return new Map(Object.entries(files).map(([name, content]) => [name, parser.parseFromString(strFromU8(content), "application/xml")]));
  } catch {
    return new Map();
  }
}

function textOf(node: Element): string {
  const inside = () => [...node.children].map(textOf).join("");
  switch (node.localName) {
    case "t":
      return node.textContent;
    case "tab":
      return "\t";
    case "noBreakHyphen":
      return "-";
    case "br":
    case "cr":
      return "\n";
    case "p":
      return `${inside()}\n`;
    case "tc":
      return `${inside().trim().replace(/\s*\n\s*/g, " ")}\t`;
    case "tr":
      // The trim takes the last cell's tab, and with it the empty cells at the row's end.
      return `${inside().trimEnd()}\n`;
    // Settings hold tab stops, and a shape's second form its words once more.
    case "pPr":
    case "Fallback":
      return "";
    default:
      return inside();
  }
}

function tidy(text: string): string {
  // Blanks at line ends go first, so that lines of blanks alone count as empty when three or more
  // line feeds shrink to two.
  return firstCharacters(text.replace(/[ \t]+\n/g, "\n").replace(/\n{3,}/g, "\n\n").trim(), longestAttachedText);
}
