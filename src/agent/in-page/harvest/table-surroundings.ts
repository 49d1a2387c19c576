import { contains } from "../tree.ts";

export interface TableSurroundings {
  table: Element;
  /** Every element of the page in its order. */
  elements: readonly Element[];
  /** Nothing between the table and this element begins something else. */
  isRelated(element: Element): boolean;
  /** Negative before the table. */
  distanceTo(element: Element): number;
}

/** "1–50 of 612" */
export const rangeOfRows = /\d[\d.,]*\s*(?:-|–|—|to|bis)\s*\d[\d.,]*\s*(?:of|out of|von|de|di|sur|van|\/)\s*(?:about |over |ca\. )?\d[\d.,]*(?:\s\d{3})*/i;
/** "Page 3 of 12" */
export const pageOfPages = /\b(?:page|seite|página|pagina)\s*\d+\s*(?:of|von|de|di|sur|van|\/)\s*\d+/i;

const strangers = ["carousel", "slider", "swiper", "gallery", "calendar", "datepicker", "stepper", "wizard", "checkout"]
  .map((name) => `[class*=${name} i]`).join();

export function surveyAround(table: Element): TableSurroundings {
  const elements = allIn(document);
  const places = new Map(elements.map((element, place) => [element, place]));
  const placeOf = (element: Element) => places.get(element) ?? 0;
  const dividers = elements.filter((element) => !contains(table, element) && dividesPage(element));
  const isApart = (element: Element) => {
    const [start = 0, end = 0] = [placeOf(table), placeOf(element)].sort((one, other) => one - other);
    return dividers.some((divider) => placeOf(divider) > start && placeOf(divider) < end && !contains(divider, element) && !contains(divider, table));
  };
  return {
    table, elements,
    isRelated(element) {
      // Some tables have their pages turned in a row of their own.
      if (contains(table, element) && !element.closest("tfoot, caption, td[colspan], th[colspan]")) return false;
      const around = element.closest(`${strangers}, dialog, [role=dialog]`);
      return (!around || contains(around, table)) && !isApart(element);
    },
    distanceTo: (element) => placeOf(element) - placeOf(table),
  };
}

function allIn(root: ParentNode): Element[] {
  return [...root.querySelectorAll("*")].flatMap((element) => [element, ...(element.shadowRoot ? allIn(element.shadowRoot) : [])]);
}

/** A heading, or another table with rows, begins something else. */
function dividesPage(element: Element): boolean {
  const isHeading = element.matches("h1, h2, h3, h4, h5, [role=heading]");
  if (!isHeading && !element.matches("table, [role=table], [role=grid]")) return false;
  // Some headings are only there to be read out.
  return isShown(element) && element.getBoundingClientRect().width > 2 && (isHeading || element.querySelectorAll("tr, [role=row]").length > 1);
}

export function isShown(element: Element): boolean {
  return element.checkVisibility({ visibilityProperty: true, opacityProperty: true });
}
