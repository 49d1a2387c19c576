import { useEffect, useRef, useState, type ReactNode } from "react";

interface EntriesInSightProps {
  count: number;
  /** Drawn wherever it is: it holds the entry that Tab reaches, or is on screen from the beginning. */
  isHeld: boolean;
  children: () => ReactNode;
}

/** A stretch of a long list. Out of sight it is only as high as its entries. */
export function EntriesInSight({ count, isHeld, children }: EntriesInSightProps) {
  const [isNear, setIsNear] = useState(typeof IntersectionObserver === "undefined");
  const [height, setHeight] = useState<number>();
  const list = useRef<HTMLUListElement>(null);

  useEffect(() => {
    if (!list.current || typeof IntersectionObserver === "undefined") return;
    const watch = new IntersectionObserver(([entry]) => {
      if (!entry) return;
      // With it go lines under the titles, which the list can't know beforehand.
      if (!entry.isIntersecting) setHeight(entry.boundingClientRect.height);
      setIsNear(entry.isIntersecting);
    }, { scrollMargin: "800px" });
    watch.observe(list.current);
    return () => watch.disconnect();
  }, []);

  const isDrawn = isNear || isHeld;
  const estimate = `calc(${count} * (var(--spacing-row) + 1px))`;
  return (
    <ul ref={list} className="flex flex-col gap-px pb-px" style={isDrawn ? undefined : { height: height ?? estimate }}>
      {isDrawn && children()}
    </ul>
  );
}
