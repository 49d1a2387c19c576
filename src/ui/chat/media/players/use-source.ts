import { useLayoutEffect, useRef, type RefObject } from "react";

/**
 * Gives an element its source when it stands on the page. React passes over what an element tells before that:
 * how long a clip is, or that a picture is gone.
 */
export function useSource<Media extends HTMLImageElement | HTMLMediaElement>(address: string): RefObject<Media | null> {
  const element = useRef<Media>(null);
  useLayoutEffect(() => {
    if (element.current) element.current.src = address;
  }, [address]);
  return element;
}
