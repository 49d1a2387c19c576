import { useCallback, useLayoutEffect, useRef, useState } from "react";
import { decideScrollPin } from "#conversation/session/scroll-pin.ts";

const repinThresholdPx = 45;
const unpinThresholdPx = 65;
/** While the owner scrolls up, new text must not pull the list back before it is out of reach. */
const holdMs = 300;
/** A scroll that follows a hand on the list this soon is the owner's. */
const handMs = 1000;
const handEvents = ["wheel", "touchmove", "pointerdown", "keydown"] as const;

/** Keeps a list at its end while it grows, unless the owner has scrolled up. */
export function useScrollPin() {
  const area = useRef<HTMLDivElement>(null);
  const pin = useRef({ isPinned: true, scrollTop: 0, size: "", ownScrollTop: 0, heldUntil: 0, touchedAt: -handMs });
  const [isAway, setIsAway] = useState(false);

  /** Scrolls without that counting as the owner's wish. */
  const scrollTo = useCallback((scrollTop: number) => {
    if (!area.current) return;
    area.current.scrollTop = scrollTop;
    pin.current.scrollTop = pin.current.ownScrollTop = area.current.scrollTop;
    pin.current.size = sizeOf(area.current);
  }, []);

  const scrollToEnd = useCallback(() => {
    pin.current.isPinned = true;
    pin.current.heldUntil = 0;
    setIsAway(false);
    scrollTo(area.current?.scrollHeight ?? 0);
  }, [scrollTo]);

  /** From then on the list stays there, whatever comes at its end. */
  const scrollToElement = useCallback((element: Element) => {
    pin.current.isPinned = false;
    setIsAway(true);
    element.scrollIntoView({ block: "center" });
    scrollTo(area.current?.scrollTop ?? 0);
  }, [scrollTo]);

  const stayAtEnd = useCallback(() => {
    if (pin.current.isPinned && performance.now() >= pin.current.heldUntil) scrollTo(area.current?.scrollHeight ?? 0);
  }, [scrollTo]);

  // What is drawn anew is in its place before the browser looks at it; the observer sees to all else that grows.
  useLayoutEffect(stayAtEnd);
  useLayoutEffect(() => {
    const list = area.current;
    if (!list) return;
    scrollToEnd();
    const observer = new ResizeObserver(stayAtEnd);
    for (const element of [list, ...list.children]) observer.observe(element);
    const noteHand = () => void (pin.current.touchedAt = performance.now());
    for (const name of handEvents) list.addEventListener(name, noteHand, { passive: true });
    return () => {
      observer.disconnect();
      for (const name of handEvents) list.removeEventListener(name, noteHand);
    };
  }, [scrollToEnd, stayAtEnd]);

  /** To be called on every scroll; tells how it stands. */
  const followScroll = useCallback(() => {
    const { scrollTop = 0, scrollHeight = 0, clientHeight = 0 } = area.current ?? {};
    const size = sizeOf({ scrollHeight, clientHeight });
    const { isPinned, scrollTop: prevScrollTop, ownScrollTop, touchedAt } = pin.current;
    // The browser moves a list itself when what is above the view gets another height, or the view does, as when a file leaves the text field.
    const isByBrowser = size !== pin.current.size && performance.now() - touchedAt > handMs;
    const { nextPinned, distanceFromBottom, userScrolledUpward } = decideScrollPin({
      currentlyPinned: isPinned,
      scrollTop,
      prevScrollTop,
      scrollHeight,
      clientHeight,
      // By place and not by time: a reply that streams in scrolls the list all the time.
      inProgrammaticScroll: isByBrowser || Math.abs(scrollTop - ownScrollTop) < 1,
      repinThresholdPx,
      unpinThresholdPx,
    });
    Object.assign(pin.current, { scrollTop, size, isPinned: nextPinned });
    if (userScrolledUpward) pin.current.heldUntil = performance.now() + holdMs;
    setIsAway(!nextPinned);
    return { isPinned: nextPinned, distanceFromBottom, scrollTop };
  }, []);

  return { area, isAway, scrollTo, scrollToEnd, scrollToElement, followScroll };
}

function sizeOf({ scrollHeight, clientHeight }: Pick<Element, "scrollHeight" | "clientHeight">): string {
  return `${scrollHeight} ${clientHeight}`;
}
