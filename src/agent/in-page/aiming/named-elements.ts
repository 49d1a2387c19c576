import { escapePattern } from "#common/text/escape-pattern.ts";
import { found } from "../found.ts";
import { kindOf } from "../kinds.ts";
import { captionOfTick, describe } from "../names.ts";
import { contains } from "../tree.ts";
import { findBeside, findLine, findPlainText, isSeen, tidyWords } from "./plain-texts.ts";

/** What a step may mean by words or a selector. What `isFilledIn` is a field, where a button has the same name. */
export function findNamed(target: string, isFilledIn: boolean): Element[] {
  const wanted = tidyWords(wordsIn(target));
  if (!wanted) return [];
  const ways = [
    () => findByWords(wanted, isFilledIn), () => findBySelector(target), () => (isFilledIn ? findFieldInRow(wanted) : []),
    () => findPlainText(wanted), () => findLine(wanted), () => findBeside(target),
  ];
  for (const find of ways) {
    const elements = find();
    if (elements.length > 0) return elements;
  }
  return [];
}

/** Without the marks around them, and the kind before them, as the reading writes it: button "Save". A number between marks is a text. */
export function wordsIn(target: string): string {
  const plain = target.trim().replace(/^['‘“„«](.+)['’”“»]$/, '"$1"');
  return /^(?:(?!.* at ")[\w ]+ )?"([^"]+)"$/.exec(plain)?.[1] ?? target;
}

function findByWords(wanted: string, isFilledIn: boolean): Element[] {
  // Of a field without a size, the label can be hit.
  const seen = found.usable.filter((element) => isSeen(element) && element.getBoundingClientRect().width >= 2);
  // Nothing can be filled in where only another page opens.
  const labelled = seen.map((element) => ({ element, ...describe(element) })).filter(({ href }) => !isFilledIn || !/^(?!#|javascript:)./i.test(href))
    .map(({ element, label, href }) => ({ element, label: tidyWords(label), href }));
  const withoutMarks = (label: string) => label.replace(/[\s:*]+$/, "");
  // A day of a calendar says "31", and is called "January 31".
  const isSign = !/\p{L}/u.test(wanted);
  const exact = labelled.filter(({ element, label }) => {
    return label === wanted || (isFilledIn && withoutMarks(label) === withoutMarks(wanted))
      || (isSign && tidyWords((element as HTMLElement).innerText ?? "") === wanted);
  });
  // "OK" is no part of "Book now".
  const asWords = new RegExp(`(?<![\\p{Script=Latin}\\p{N}])${escapePattern(wanted)}(?![\\p{Script=Latin}\\p{N}])`, "u");
  const matching = exact.length > 0 ? exact : labelled.filter(({ label }) => asWords.test(label));
  // A label is there for fields that can't be seen themselves.
  const captions = matching.map(({ element }) => captionOfTick(element)).filter((caption) => caption !== null);
  const close = matching.filter(({ element }) => {
    if (captions.some((caption) => isCaption(element, caption))) return false;
    const field = element.localName === "label" ? (element as HTMLLabelElement).control : null;
    // Many an entry of a menu is nothing but the place of its button.
    return matching.every((other) => other.element !== field && (other.element === element || !contains(element, other.element)));
  });
  // Several links to one page are as good as one.
  const isOneLink = close.every(({ href }) => href && href === close[0]?.href);
  const fields = isFilledIn ? close.filter(({ element }) => isWritable(element)) : [];
  const elements = (isOneLink ? close.slice(0, 1) : fields.length > 0 ? fields : close).map(({ element }) => element);
  // A click on a whole list or row would hit whatever lies in its middle.
  const inner = exact.length > 0 || elements.length === 0 ? [] : findPlainText(wanted).filter((text) => elements.some((element) => contains(element, text)));
  return inner.length > 0 ? inner : elements;
}

/** The box that only belongs to a caption, and isn't ticked by a click on it. */
export function findCaptionedTick(element: Element): Element | undefined {
  return found.usable.find((box) => {
    const caption = captionOfTick(box);
    return caption && isCaption(element, caption);
  });
}

function isCaption(element: Element, caption: Node): boolean {
  return contains(element, caption) ? tidyWords(element.textContent ?? "") === tidyWords(caption.textContent ?? "") : caption.contains(element);
}

function findBySelector(selector: string): Element[] {
  try {
    return [...(Document.prototype.querySelectorAll.call(document, selector) as NodeListOf<Element>)].filter(isSeen);
  } catch {
    return [];
  }
}

/** In many a table, what a field is for stands in its row, and nothing ties the two together. */
function findFieldInRow(wanted: string): Element[] {
  const elements = findPlainText(wanted).flatMap((text) => {
    let row: Element | null = text;
    for (let height = 0; row && height < 4 && !row.matches("table, form, body"); row = row.parentElement, height += 1) {
      const around = row;
      const fields = found.usable.filter((element) => isWritable(element) && isSeen(element) && contains(around, element));
      const written = fields.filter((element) => kindOf(element) !== "list");
      if (fields.length > 0) return written.length === 1 ? written : fields;
    }
    return [];
  });
  return [...new Set(elements)];
}

function isWritable(element: Element): boolean {
  return /^(?:textbox|searchbox|combobox|spinbutton|list)$/.test(kindOf(element));
}
