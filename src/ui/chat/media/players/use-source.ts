import { useLayoutEffect, type RefObject } from "react";

/**
 * Gives an element its source when it stands on the page. React passes over what an element tells before that:
 * how long a clip is, or that a picture is gone.
 */
export function useSource(element: RefObject<HTMLImageElement | HTMLMediaElement | null>, address: string): void {
  useLayoutEffect(() => {
    element.current?.setAttribute("src", address);
  }, [element, address]);
}
