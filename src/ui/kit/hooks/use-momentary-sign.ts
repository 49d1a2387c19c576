import { useEffect, useState } from "react";

/** For a sign that something worked: it goes by itself, and showing it again gives it its whole time anew. */
export function useMomentarySign(durationMs: number) {
  const [shownAt, setShownAt] = useState<number | null>(null);
  useEffect(() => {
    if (shownAt === null) return;
    const timer = setTimeout(() => setShownAt(null), durationMs);
    return () => clearTimeout(timer);
  }, [shownAt, durationMs]);
  return { isShown: shownAt !== null, show: () => setShownAt(performance.now()) };
}
