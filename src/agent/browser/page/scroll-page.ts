import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

/**
 * Runs in the page: moves it by most of a screen, or to its "top" or "bottom". What moves is the scrolling part
 * around the numbered element, else the largest one. False when it stood at its end.
 */
export function scrollPage(direction: string, id: string): boolean {
  const { __vyraElementMap: map, daravorKit: kit } = globalThis as PageWorld;
  const isScrollable = (element: Element) => {
    return element.scrollHeight > element.clientHeight + 4 && /auto|scroll|overlay/.test(getComputedStyle(element).overflowY);
  };
  const page = document.scrollingElement ?? document.documentElement;
  const areaOf = ({ clientWidth, clientHeight }: Element) => clientWidth * clientHeight;
  const findPart = (): Element => {
    let around: Node | null = map?.get(id) ?? null;
    while (around && !(around instanceof Element && isScrollable(around))) around = kit?.parentOf(around) ?? null;
    if (around) return around as Element;
    if (page.scrollHeight > page.clientHeight + 4) return page;
    const parts = [...document.querySelectorAll("*")].filter((element) => isScrollable(element));
    return parts.toSorted((one, other) => areaOf(other) - areaOf(one))[0] ?? page;
  };
  const part = findPart();
  const before = part.scrollTop;
  const step = part.clientHeight * 0.85;
  const places: Record<string, number> = { up: before - step, top: 0, bottom: part.scrollHeight };
  part.scrollTo({ top: places[direction] ?? before + step, behavior: "instant" });
  return Math.abs(part.scrollTop - before) > 1;
}
