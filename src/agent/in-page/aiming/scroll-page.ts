import { numbered } from "../found.ts";
import { parentOf } from "../tree.ts";

/**
 * Moves the page by most of a screen, or to its "top" or "bottom". What moves is the scrolling part around the numbered
 * element, else the largest one. False when it stood at its end.
 */
export function scrollPage(direction: string, id: string): boolean {
  const part = findScrollingPart(numbered().get(id));
  const before = part.scrollTop;
  const step = part.clientHeight * 0.85;
  const places: Record<string, number> = { up: before - step, top: 0, bottom: part.scrollHeight };
  part.scrollTo({ top: places[direction] ?? before + step, behavior: "instant" });
  return Math.abs(part.scrollTop - before) > 1;
}

function findScrollingPart(element: Element | undefined): Element {
  let around: Node | null = element ?? null;
  while (around && !(around instanceof Element && isScrollable(around))) around = parentOf(around);
  if (around) return around as Element;
  const page = document.scrollingElement ?? document.documentElement;
  if (page.scrollHeight > page.clientHeight + 4) return page;
  const areaOf = ({ clientWidth, clientHeight }: Element) => clientWidth * clientHeight;
  const parts = [...document.querySelectorAll("*")].filter(isScrollable);
  return parts.toSorted((one, other) => areaOf(other) - areaOf(one))[0] ?? page;
}

function isScrollable(element: Element): boolean {
  return element.scrollHeight > element.clientHeight + 4 && /auto|scroll|overlay/.test(getComputedStyle(element).overflowY);
}
