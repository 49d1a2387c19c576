import { boxOf } from "./boxes.ts";
import { tidy } from "./texts.ts";

/** Smaller ones are ornaments or faces. A poster may be a mere strip. */
const smallest = { width: 300, area: 45_000 };
const documents = "embed, object, iframe";
const beginning = "(Here is ";

/** A line on what only a person can read in a page: a document that stands in it, a scanned letter, a poster. "" for all else. */
export function describeWordless(element: Element): string {
  if (element.matches(documents)) return describeDocument(element);
  if (!element.matches("img, canvas") || element.hasAttribute("alt") || tidy(element.textContent)) return "";
  const { width, height } = boxOf(element);
  return width >= smallest.width && width * height >= smallest.area ? `${beginning}a large picture: if it holds words, they stand in no text.)` : "";
}

/** Whether a line says what the page shows, and not what it says. */
export function isAboutWordless(line: string): boolean {
  return line.startsWith(beginning);
}

function describeDocument(element: Element): string {
  const address = documentIn(element);
  return address === null ? "" : tellUnreadDocument(address);
}

/** Of a PDF that stands in the page; null for any other element. */
export function documentIn(element: Element): string | null {
  const address = element.getAttribute("src") ?? element.getAttribute("data") ?? "";
  const isDocument = element.getAttribute("type") === "application/pdf" || /\.pdf$/i.test(nameIn(address));
  return element.matches(documents) && isDocument ? address : null;
}

export function tellUnreadDocument(address: string): string {
  return `${beginning}the document ${JSON.stringify(nameIn(address))}, which only the owner can read unless its text follows.)`;
}

function nameIn(address: string): string {
  return address.split(/[?#]/)[0]?.split("/").at(-1) ?? "";
}
