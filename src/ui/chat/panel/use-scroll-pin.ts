import { useCallback, useLayoutEffect, useRef, useState } from "react";
import { decideScrollPin } from "#conversation/session/scroll-pin.ts";

const repinThresholdPx = 45;
const unpinThresholdPx = 65;
/** While the owner scrolls up, new text must not pull the list back before it is out of reach. */
const holdMs = 300;

/** Keeps a list at its end while it grows, unless the owner has scrolled up. */
export function useScrollPin() {
  const area = useRef<HTMLDivElement>(null);
  const pin = useRef({ isPinned: true, scrollTop: 0, ownScrollTop: 0, heldUntil: 0 });
  const [isAway, setIsAway] = useState(false);

  /** Scrolls without that counting as the owner's wish. */
  const scrollTo = useCallback((scrollTop: number) => {
    if (!area.current) return;
    area.current.scrollTop = scrollTop;
    pin.current.scrollTop = pin.current.ownScrollTop = area.current.scrollTop;
  }, []);

  const scrollToEnd = useCallback(() => {
    pin.current.isPinned = true;
    setIsAway(false);
    scrollTo(area.current?.scrollHeight ?? 0);
  }, [scrollTo]);

  useLayoutEffect(() => {
    const list = area.current;
    if (!list) return;
    scrollToEnd();
    const observer = new ResizeObserver(() => {
      if (pin.current.isPinned && performance.now() >= pin.current.heldUntil) scrollTo(list.scrollHeight);
    });
    for (const element of [list, ...list.children]) observer.observe(element);
    return () => observer.disconnect();
  }, [scrollTo, scrollToEnd]);

  /** To be called on every scroll; tells how it stands. */
  const followScroll = useCallback(() => {
    const { scrollTop = 0, scrollHeight = 0, clientHeight = 0 } = area.current ?? {};
    const { isPinned, scrollTop: prevScrollTop, ownScrollTop } = pin.current;
    const { nextPinned, distanceFromBottom, userScrolledUpward } = decideScrollPin({
      currentlyPinned: isPinned,
      scrollTop,
      prevScrollTop,
      scrollHeight,
      clientHeight,
      // By place and not by time: a reply that streams in scrolls the list all the time.
      inProgrammaticScroll: Math.abs(scrollTop - ownScrollTop) < 1,
      repinThresholdPx,
      unpinThresholdPx,
    });
    pin.current.scrollTop = scrollTop;
    pin.current.isPinned = nextPinned;
    if (userScrolledUpward) pin.current.heldUntil = performance.now() + holdMs;
    setIsAway(!nextPinned);
    return { isPinned: nextPinned, distanceFromBottom, scrollTop };
  }, []);

  return { area, isAway, scrollTo, scrollToEnd, followScroll };
}
