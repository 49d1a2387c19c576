import { harvested } from "./harvested.ts";

/**
 * After `readRows`: scrolls those rows by that many screens, as some lists keep only the rows in view; `withPage` scrolls the
 * page as well.
 */
export function scrollOn(screens: number, withPage: boolean): { hasMoved: boolean; isMoreBelow: boolean } {
  const { table } = harvested;
  const page = document.scrollingElement ?? document.documentElement;
  const panes = [...document.querySelectorAll("*")].filter((element) => {
    return element !== page && element.scrollHeight > element.clientHeight + 50 && element.clientHeight > 150
      && (!table || element.contains(table) || table.contains(element)) && /auto|scroll/.test(getComputedStyle(element).overflowY);
  });
  const longest = panes.sort((one, other) => other.scrollHeight - one.scrollHeight).slice(0, 1);
  const moved = [...longest, ...(withPage ? [page] : [])].map((pane) => {
    const before = pane.scrollTop;
    pane.scrollBy({ top: pane.clientHeight * screens, behavior: "instant" });
    return { hasMoved: Math.abs(pane.scrollTop - before) > 1, isMoreBelow: pane.scrollTop + pane.clientHeight < pane.scrollHeight - 2 };
  });
  return { hasMoved: moved.some(({ hasMoved }) => hasMoved), isMoreBelow: moved.some(({ isMoreBelow }) => isMoreBelow) };
}
