import { useEffect, useRef, useState } from "react";

const longestMs = 320;

/** An angle that the owner sets with the pointer, or that goes to another by itself, the shorter way round. */
export function useTurn(first: number) {
  const [turn, setTurn] = useState(first);
  const frame = useRef(0);
  useEffect(() => () => cancelAnimationFrame(frame.current), []);

  function set(next: number) {
    cancelAnimationFrame(frame.current);
    setTurn(next);
  }

  function goTo(target: number) {
    const way = Math.atan2(Math.sin(target - turn), Math.cos(target - turn));
    if (matchMedia("(prefers-reduced-motion: reduce)").matches) return set(turn + way);
    const startedAt = performance.now();
    const step = (now: number) => {
      const share = Math.min(1, Math.max(0, now - startedAt) / longestMs);
      setTurn(turn + way * (1 - (1 - share) ** 3));
      if (share < 1) frame.current = requestAnimationFrame(step);
    };
    cancelAnimationFrame(frame.current);
    frame.current = requestAnimationFrame(step);
  }

  return { turn, set, goTo };
}
