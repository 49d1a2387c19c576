import { useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";

/** Between two tabs, as the bar sets them. */
const gap = 2;

/**
 * The tabs for which the bar has no room. The bar holds the list of all tabs and the button for the rest.
 * The first tabs never move. The place after them is for the one last chosen from among the rest, also beside another one that is open.
 */
export function useTabsBehindMore<Tab>(tabs: readonly Tab[], open: Tab) {
  const bar = useRef<HTMLDivElement>(null);
  const [chosen, setChosen] = useState(open);
  const [fixedCount, setFixedCount] = useState(tabs.length);
  const rest = tabs.slice(fixedCount);
  if (rest.includes(open) && open !== chosen) setChosen(open);
  const kept = rest.includes(chosen) ? chosen : rest[0];

  useLayoutEffect(() => {
    const [list, more] = bar.current?.children ?? [];
    if (!bar.current || !list || !more) return;
    const elements = [bar.current, more, ...list.children];
    const observer = new ResizeObserver(() => {
      const [barWidth = 0, moreWidth = 0, ...tabWidths] = elements.map((element) => element.getBoundingClientRect().width);
      // Before this frame is painted: in the next one, a tab would have stuck out for a moment.
      flushSync(() => setFixedCount(countFixedTabs(tabWidths, barWidth, moreWidth)));
    });
    for (const element of elements) observer.observe(element);
    return () => observer.disconnect();
  }, [tabs.length]);

  return { bar, behindMore: rest.filter((tab) => tab !== kept) };
}

/** How many tabs, from the first on, have room whichever other one stands after them. If not all have, the button for the rest needs some too. */
export function countFixedTabs(tabWidths: readonly number[], barWidth: number, moreWidth: number): number {
  const needed = tabWidths.reduce((sum, width) => sum + gap + width, -gap);
  if (needed <= barWidth) return tabWidths.length;
  let room = barWidth - moreWidth - gap;
  return tabWidths.findIndex((width, index) => {
    const widestAfter = Math.max(0, ...tabWidths.slice(index + 1));
    const hasRoom = width + gap + widestAfter <= room;
    room -= width + gap;
    return !hasRoom;
  });
}
