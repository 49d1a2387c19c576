import { boxOf } from "../boxes.ts";
import { groupBy } from "../group-by.ts";
import { harvested } from "./harvested.ts";
import { isOff, pagerAround } from "./page-controls.ts";
import { pageOfPages, rangeOfRows } from "./table-surroundings.ts";
import { lineOf } from "./table-texts.ts";

/**
 * What turns to the next page where no word says so, as where only arrows are drawn. At the first page, what leads back is off, and its like
 * behind it leads on. It has the same place at the pages that follow.
 */
export function findUnnamedNext(controls: readonly Element[], table: Element): Element | undefined {
  for (const [pager, inPager] of groupBy(controls, (control) => pagerAround(control, table))) {
    if (!pager) continue;
    if (isAtFirstPage(lineOf(pager))) {
      const place = inPager.findIndex((control, index) => isLikeOneThatIsOff(control, inPager[index - 1]));
      harvested.onward = place > 0 ? { place, count: inPager.length } : undefined;
    }
    const next = inPager.length === harvested.onward?.count ? inPager[harvested.onward.place] : undefined;
    if (next) return isOff(next) ? undefined : next;
  }
  return undefined;
}

/** And not at the only one. */
function isAtFirstPage(words: string): boolean {
  const numbers = (rangeOfRows.exec(words) ?? pageOfPages.exec(words))?.[0].match(/\d[\d.,]*/g)?.map((number) => Number(number.replace(/\D/g, ""))) ?? [];
  return numbers[0] === 1 && (numbers.at(-1) ?? 0) > (numbers.at(-2) ?? 0);
}

function isLikeOneThatIsOff(control: Element, before: Element | undefined): boolean {
  return before !== undefined && isOff(before) && !isOff(control) && before.localName === control.localName && Math.abs(boxOf(before).height - boxOf(control).height) <= 2;
}
