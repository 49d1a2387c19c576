import { contains } from "../tree.ts";
import { harvested } from "./harvested.ts";
import { isShown, pageOfPages, rangeOfRows, surveyAround } from "./table-surroundings.ts";
import { lineOf } from "./table-texts.ts";

/** What is said around a table about how much there is. */
export interface TableCounts {
  /** "1–50 of 612", "612 clients"; "" when nothing counts its rows. */
  countText: string;
  /** "Page 3 of 12" */
  pageText: string;
}

/** Nothing else may stand there: "3 items in your cart" counts no table. */
const countOfRows = /^(?:(?:showing|all|found|about|total:?) )*\d[\d.,]* (?:results?|entries|records?|items?|rows?|clients?|customers?|invoices?|orders?|jobs?|contacts?|members?|products?)(?: found| in total| total)?[.:]?$|^total (?:results|entries|records|items|rows):? \d[\d.,]*$/i;

/** After `readRows`. Null when the page has drawn a new table since. */
export function surveyTable(): TableCounts | null {
  const { table } = harvested;
  if (!table?.isConnected) return null;
  const surroundings = surveyAround(table);
  harvested.surroundings = surroundings;
  const { elements, isRelated, distanceTo } = surroundings;
  const near = elements.filter((element) => {
    const text = element.textContent ?? "";
    return text.length < 200 && /\d/.test(text) && !contains(element, table) && isShown(element) && isRelated(element);
  }).sort((one, other) => Math.abs(distanceTo(one)) - Math.abs(distanceTo(other))).map(lineOf);
  const firstOf = (pattern: RegExp) => near.map((text) => pattern.exec(text)?.[0]).find(Boolean) ?? "";
  return { countText: firstOf(rangeOfRows) || firstOf(countOfRows), pageText: firstOf(pageOfPages) };
}
