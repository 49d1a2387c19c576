import { boxOf } from "./boxes.ts";
import { tidy } from "./texts.ts";

/** Smaller ones are ornaments, goods or faces. */
const smallest = { width: 400, height: 300 };
const documents = "embed, object, iframe";

/** What only a person can read in a page: a document that stands in it, a scanned letter, a poster. "" for all else. */
export function nameWordless(element: Element): string {
  if (element.matches(documents)) return nameDocument(element);
  if (!element.matches("img, canvas") || element.hasAttribute("alt") || tidy(element.textContent)) return "";
  const { width, height } = boxOf(element);
  return width >= smallest.width && height >= smallest.height ? "a large picture without words" : "";
}

function nameDocument(element: Element): string {
  const [path = ""] = (element.getAttribute("src") ?? element.getAttribute("data") ?? "").split(/[?#]/);
  const name = path.split("/").at(-1) ?? "";
  const isDocument = element.getAttribute("type") === "application/pdf" || /\.pdf$/i.test(name);
  return isDocument ? `the document ${JSON.stringify(name)}` : "";
}
