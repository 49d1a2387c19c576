import type { HarvestWorld } from "./read-rows.ts";

/** What is said around a table about how much there is. */
export interface TableCounts {
  /** "1–50 of 612", "612 clients"; "" when nothing counts its rows. */
  countText: string;
  /** "Page 3 of 12" */
  pageText: string;
}

/** For `findNextPage`. */
export interface TableSurroundings {
  table: Element;
  /** Every element of the page in its order. */
  elements: Element[];
  textOf(element: Element): string;
  outerOf(element: Element): Element | null;
  holds(around: Element, element: Element): boolean;
  isShown(element: Element): boolean;
  /** Nothing between the table and this element begins something else. */
  isRelated(element: Element): boolean;
  isAfterTable(element: Element): boolean;
  /** "1–50 of 612" */
  range: RegExp;
  /** "Page 3 of 12" */
  pageOf: RegExp;
}

/** Runs in the page after `readRows`. Null when the page has drawn a new table since. */
export function surveyTable(): TableCounts | null {
  const world = globalThis as HarvestWorld;
  const table = world.daravorHarvested;
  if (!table?.isConnected) return null;

  const elements: Element[] = [];
  const collect = (root: ParentNode) => {
    for (const element of root.querySelectorAll("*")) {
      elements.push(element);
      if (element.shadowRoot) collect(element.shadowRoot);
    }
  };
  collect(document);
  const places = new Map(elements.map((element, place) => [element, place]));
  const placeOf = (element: Element) => places.get(element) ?? 0;
  const outerOf = (element: Element) => element.parentElement ?? (element.getRootNode() as Partial<ShadowRoot>).host ?? null;
  const holds = (around: Element, element: Element) => {
    for (let inner: Element | null = element; inner; inner = outerOf(inner)) if (inner === around) return true;
    return false;
  };
  const isShown = (element: Element) => element.checkVisibility({ visibilityProperty: true, opacityProperty: true });
  const textOf = (element: Element) => ((element as HTMLElement).innerText ?? element.textContent ?? "").replace(/\s+/g, " ").trim();

  // A heading, or another table with rows, begins something else.
  const dividers = elements.filter((element) => {
    const isHeading = element.matches("h1, h2, h3, h4, h5, [role=heading]");
    if (holds(table, element) || (!isHeading && !element.matches("table, [role=table], [role=grid]"))) return false;
    // Some headings are only there to be read out.
    return isShown(element) && element.getBoundingClientRect().width > 2 && (isHeading || element.querySelectorAll("tr, [role=row]").length > 1);
  });
  const isApart = (element: Element) => {
    const [start = 0, end = 0] = [placeOf(table), placeOf(element)].sort((one, other) => one - other);
    return dividers.some((divider) => placeOf(divider) > start && placeOf(divider) < end && !holds(divider, element) && !holds(divider, table));
  };
  const strangers = ["carousel", "slider", "swiper", "gallery", "calendar", "datepicker", "stepper", "wizard", "checkout"]
    .map((name) => `[class*=${name} i]`).join();
  const isRelated = (element: Element) => {
    // Some tables have their pages turned in a row of their own.
    if (holds(table, element) && !element.closest("tfoot, caption, td[colspan], th[colspan]")) return false;
    const around = element.closest(`${strangers}, dialog, [role=dialog]`);
    return (!around || holds(around, table)) && !isApart(element);
  };

  const range = /\d[\d.,]*\s*(?:-|–|—|to|bis)\s*\d[\d.,]*\s*(?:of|out of|von|de|\/)\s*(?:about |over |ca\. )?\d[\d.,]*(?:\s\d{3})*/i;
  const pageOf = /\b(?:page|seite|página)\s*\d+\s*(?:of|von|de|\/)\s*\d+/i;
  // Nothing else may stand there: "3 items in your cart" counts no table.
  const count = /^(?:(?:showing|all|found|about|total:?) )*\d[\d.,]* (?:results?|entries|records?|items?|rows?|clients?|customers?|invoices?|orders?|jobs?|contacts?|members?|products?)(?: found| in total| total)?[.:]?$|^total (?:results|entries|records|items|rows):? \d[\d.,]*$/i;
  const near = elements.filter((element) => {
    const text = element.textContent ?? "";
    return text.length < 200 && /\d/.test(text) && !holds(element, table) && isShown(element) && isRelated(element);
  }).sort((one, other) => Math.abs(placeOf(one) - placeOf(table)) - Math.abs(placeOf(other) - placeOf(table))).map(textOf);
  const firstOf = (pattern: RegExp) => near.map((text) => pattern.exec(text)?.[0]).find(Boolean) ?? "";

  const isAfterTable = (element: Element) => placeOf(element) > placeOf(table);
  world.daravorSurroundings = { table, elements, textOf, outerOf, holds, isShown, isRelated, isAfterTable, range, pageOf };
  return { countText: firstOf(range) || firstOf(count), pageText: firstOf(pageOf) };
}
