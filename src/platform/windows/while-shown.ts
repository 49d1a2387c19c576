/** Does something as long as the owner can see this window: `start` gives back what ends it. Gives back what ends it for good. */
export function whileShown(start: () => () => void): () => void {
  let stop: (() => void) | null = null;
  const check = () => {
    if (!document.hidden) stop ??= start();
    else {
      stop?.();
      stop = null;
    }
  };
  document.addEventListener("visibilitychange", check);
  check();
  return () => {
    document.removeEventListener("visibilitychange", check);
    stop?.();
    stop = null;
  };
}
