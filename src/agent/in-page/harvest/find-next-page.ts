import { step } from "../step.ts";
import { contains } from "../tree.ts";
import { harvested } from "./harvested.ts";
import { isOff, pagerAround, saysMore, saysNext, targetOf, turnsPageOfAddress } from "./page-controls.ts";
import { findListOfPages, findPageNumbers } from "./page-numbers.ts";
import { isShown } from "./table-surroundings.ts";
import { findUnnamedNext } from "./unnamed-next.ts";

/**
 * What leads on from the rows that were read: "next" shows others in their place, "more" adds some below, an "option" is
 * the next one of a list of pages.
 */
export type NextPage =
  | { kind: "next" | "more"; x: number; y: number }
  | { kind: "option"; option: string }
  | { kind: "covered" };

export interface Pager {
  hasEarlier: boolean;
  /** Something below is called "Next", but may lead anywhere. */
  hasUnclearNext?: boolean;
  /** Null at the last page. */
  next: NextPage | null;
}

const pressable = "a, button, [role=button], [role=link], input[type=button], input[type=submit]";

/**
 * After `surveyTable`: finds what turns the pages of that table, and brings it into view. Much else says "Next": what shows
 * other pictures, another month, or the next step of an order. So it has to stand with the numbers of pages, or to lead to this
 * same address with another page in it.
 */
export async function findNextPage(): Promise<Pager | null> {
  const { surroundings } = harvested;
  if (!surroundings?.table.isConnected) return null;
  const { table, elements, isRelated, distanceTo } = surroundings;
  // The next page of questions comes with the answers to these.
  if (table.querySelector("input[type=radio], [role=radio], textarea")) return { hasEarlier: false, next: null };

  const controls = elements.filter((element) => element.matches(pressable) && isShown(element) && isRelated(element));
  const nexts = controls.filter((control) => {
    if (control.getAttribute("rel") !== "next" && !saysNext(control)) return false;
    const target = targetOf(control);
    return (target && turnsPageOfAddress(target)) || pagerAround(control, table) !== null;
  });
  const numbers = findPageNumbers(surroundings, controls);
  // Where nothing says "Next", the number after the current one does it.
  const following = nexts.length > 0 ? [] : numbers.filter(({ number, current }) => current > 0 && number === current + 1).map(({ control }) => control);
  const list = findListOfPages(surroundings);
  const option = list?.options[list.selectedIndex + 1];
  const hasEarlier = numbers.some(({ current }) => current > 1) || (list?.selectedIndex ?? 0) > 0;

  const unnamed = nexts.length > 0 || numbers.length > 0 || list ? undefined : findUnnamedNext(controls, table);
  const next = [...nexts, ...following, unnamed].find((control) => control && !isOff(control));
  if (!next && option) {
    step.target = list;
    return { hasEarlier, next: { kind: "option", option: option.text } };
  }
  const below = controls.filter((control) => distanceTo(control) > 0 && !isOff(control));
  const more = below.find((control) => {
    const target = targetOf(control);
    return saysMore(control) && (!target || turnsPageOfAddress(target));
  });
  const control = next ?? more;
  if (!control) return { hasEarlier, next: null, hasUnclearNext: below.some((candidate) => !targetOf(candidate) && saysNext(candidate)) };
  const point = await reach(control);
  return { hasEarlier, next: point ? { kind: next ? "next" : "more", ...point } : { kind: "covered" } };
}

/** Null where something else lies over it. */
async function reach(control: Element): Promise<{ x: number; y: number } | null> {
  control.scrollIntoView({ block: "center", behavior: "instant" });
  await new Promise((resolve) => setTimeout(resolve, 50));
  const box = [...control.getClientRects()].find(({ width, height }) => width > 0 && height > 0);
  if (!box) return null;
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  const hit = (control.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y);
  return hit && contains(control, hit) ? { x, y } : null;
}
