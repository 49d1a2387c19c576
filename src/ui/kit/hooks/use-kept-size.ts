import { useState } from "react";
import { keyValueStore } from "#platform/storage/key-value-store.ts";

interface SizeBounds {
  min: number;
  max: number;
  start: number;
}

/** How high a part of a window is, also the next time that it opens. In the form that `PaneStrip` takes. */
export function useKeptSize(key: string, { min, max, start }: SizeBounds) {
  const [size, setSize] = useState(() => Math.min(max, Math.max(min, Number(keyValueStore.read(key)) || start)));
  const onResize = (next: number) => {
    setSize(next);
    keyValueStore.write(key, String(next));
  };
  return { size, min, max, onResize };
}
