import { withoutPassing } from "./texts.ts";
import { contains } from "./tree.ts";

export const headings = "h1, h2, h3, h4, h5, h6, [role=heading], legend";
const sections = "section, article, aside, li, dialog, [role=dialog], [role=region], [role=tabpanel]";
/** They tell what goes on, and change by themselves. */
export const passing = `[role=status], [role=alert], [role=timer], [role=log], [role=marquee], [role=progressbar], [aria-live]:not([aria-live=off]),
  output, time, progress, meter, button:not([aria-haspopup]), [role=button]:not([aria-haspopup])`;

/** What stands around an element, and in which one. */
export interface RecordWords {
  text: string;
  owner: Element;
}

export interface Heading extends RecordWords {
  level: number;
  section: Element | null;
}

export function lasting(text: string): string {
  // "Loading free times…" stands there until the page has them.
  if (/^\s*\S[^.…]{2,40}(?:…|\.{3})\s*$/.test(text)) return "";
  // Counts: "(3)", "12/200", "17 watching".
  return withoutPassing(text.replace(/\(\d+\+?\)|\d+ ?\/ ?\d+|\b\d+(?= \p{Ll})/gu, ""));
}

/** From the last to the first. */
export function readHeadings(): Heading[] {
  return [...(Document.prototype.querySelectorAll.call(document, headings) as NodeListOf<HTMLElement>)]
    .filter((heading) => heading.closest(passing) === null)
    .map((heading) => {
      const level = Number(heading.getAttribute("aria-level") ?? /^h(\d)$/.exec(heading.localName)?.[1] ?? 6);
      return { owner: heading, level, section: heading.closest(level > 1 ? sections : "dialog, [role=dialog]"), text: lasting(heading.innerText ?? "") };
    })
    .filter(({ text }) => text)
    .toReversed();
}

/** Those that an element stands under, from the nearest to the one of the page. */
export function headingsOver(element: Element, all: readonly Heading[]): RecordWords[] {
  const over: RecordWords[] = [];
  let place = element;
  for (let root = place.getRootNode(); root instanceof ShadowRoot; root = place.getRootNode()) place = root.host;
  let lowest = 7;
  for (const { owner, level, section, text } of all) {
    if (level >= lowest || !(owner.compareDocumentPosition(place) & Node.DOCUMENT_POSITION_FOLLOWING)) continue;
    if (section && !contains(section, element)) continue;
    lowest = level;
    over.push({ text, owner });
  }
  return over;
}
