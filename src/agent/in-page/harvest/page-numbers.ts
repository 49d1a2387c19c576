import { contains } from "../tree.ts";
import { outerOf, pagerAround } from "./page-controls.ts";
import { isShown, type TableSurroundings } from "./table-surroundings.ts";
import { lineOf } from "./table-texts.ts";

interface PageNumber {
  control: Element;
  number: number;
  /** The page that shows now; 0 where nothing tells. */
  current: number;
}

/** The numbers that lead to other pages of the table. */
export function findPageNumbers({ table, elements }: TableSurroundings, controls: readonly Element[]): PageNumber[] {
  const numbers = new Set(controls.map(numberOf));
  const currentIn = (pager: Element) => {
    const inner = elements.filter((element) => contains(pager, element) && !(contains(pager, table) && contains(table, element)));
    const marked = inner.filter((element) => {
      return /^(?:page|true|step)$/.test(element.getAttribute("aria-current") ?? "") || /(?:^|[\s_-])(?:active|current|selected)(?:$|[\s_-])/i.test(element.getAttribute("class") ?? "");
    });
    const plain = inner.filter((element) => element.childElementCount === 0 && !controls.some((control) => contains(control, element)));
    // Others say how many rows there are.
    return [...marked, ...plain].map(numberOf).find((number) => number > 0 && (numbers.has(number - 1) || numbers.has(number + 1))) ?? 0;
  };
  return controls.flatMap((control) => {
    const number = numberOf(control);
    const pager = number > 0 ? pagerAround(control, table) : null;
    return pager ? [{ control, number, current: currentIn(pager) }] : [];
  });
}

function numberOf(element: Element): number {
  return Number(/^\d{1,5}$/.exec(lineOf(element))?.[0] ?? 0);
}

/** A list to choose the page from. */
export function findListOfPages({ table, elements, isRelated }: TableSurroundings): HTMLSelectElement | undefined {
  return elements.find((element): element is HTMLSelectElement => {
    if (element.localName !== "select" || !isShown(element) || !isRelated(element)) return false;
    const around = outerOf(element);
    const words = `${element.getAttribute("aria-label") ?? ""} ${around && !contains(around, table) ? around.textContent : ""}`;
    const options = [...(element as HTMLSelectElement).options];
    return options.length > 1 && /\b(?:page|seite|página)\b/i.test(words) && options.every(({ text }, index) => Number(/\d+/.exec(text)?.[0]) === index + 1);
  });
}
