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
  const [path = ""] = (element.getAttribute("src") ?? element.getAttribute("data") ?? "").split(/[?#]/);
  const name = path.split("/").at(-1) ?? "";
  const isDocument = element.getAttribute("type") === "application/pdf" || /\.pdf$/i.test(name);
  return isDocument ? `${beginning}the document ${JSON.stringify(name)}, which only the owner can read.)` : "";
}
