import { useEffect, useState } from "react";

const glanceMs = 500;

/** Whether it has been on screen long enough for a click to be meant for it, and not for what stood there before. */
export function useSeen(request: unknown): boolean {
  const [seen, setSeen] = useState<{ request: unknown }>();
  useEffect(() => {
    if (request === undefined) return;
    const timer = setTimeout(() => setSeen({ request }), glanceMs);
    return () => clearTimeout(timer);
  }, [request]);
  return request === undefined || seen?.request === request;
}
