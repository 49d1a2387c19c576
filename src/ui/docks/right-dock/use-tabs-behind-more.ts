import { useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";

/** Between two tabs, as the bar sets them. */
const gap = 2;

/**
 * The tabs for which the bar has no room. The bar holds the list of all tabs and the button for the rest.
 * The tab last chosen from among the rest keeps its place in the bar, also beside another one that is open.
 */
export function useTabsBehindMore<Tab>(tabs: readonly Tab[], open: Tab) {
  const bar = useRef<HTMLDivElement>(null);
  const [kept, setKept] = useState(open);
  const [countBesideKept, setCountBesideKept] = useState(tabs.length);
  const behindMore = tabs.filter((tab) => tab !== kept).slice(countBesideKept);
  if (behindMore.includes(open)) setKept(open);

  const keptAt = tabs.indexOf(kept);
  useLayoutEffect(() => {
    const [list, more] = bar.current?.children ?? [];
    if (!bar.current || !list || !more) return;
    const elements = [bar.current, more, ...list.children];
    const observer = new ResizeObserver(() => {
      const [barWidth = 0, moreWidth = 0, ...tabWidths] = elements.map((element) => element.getBoundingClientRect().width);
      // Before this frame is painted: in the next one, a tab would have stuck out for a moment.
      flushSync(() => setCountBesideKept(countTabsBeside(keptAt, tabWidths, barWidth, moreWidth)));
    });
    for (const element of elements) observer.observe(element);
    return () => observer.disconnect();
  }, [keptAt]);

  return { bar, behindMore };
}

/** How many tabs, from the first on, have room beside the kept one. If not all have, the button for the rest needs some too. */
export function countTabsBeside(keptAt: number, tabWidths: readonly number[], barWidth: number, moreWidth: number): number {
  const others = tabWidths.filter((_, index) => index !== keptAt).map((width) => gap + width);
  let room = barWidth - (tabWidths[keptAt] ?? 0);
  if (others.reduce((sum, width) => sum + width, 0) <= room) return others.length;
  room -= gap + moreWidth;
  return others.findIndex((width) => (room -= width) < 0);
}
