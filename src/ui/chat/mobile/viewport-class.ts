import { useSyncExternalStore } from "react";
import { windowChanges } from "../../frame/window-changes.ts";
import { useViewport } from "../../kit/hooks/use-viewport.ts";

const onResize = windowChanges("resize");

export interface ViewportReading {
  /** In pixels. */
  width: number;
  viewportClass: "mobile" | "tablet" | "desktop";
  isMobile: boolean;
  isTablet: boolean;
  isDesktop: boolean;
}

/** The window's width and what shell it has room for. Where the class alone matters, `useViewport` draws less often. */
export function useViewportClass(): ViewportReading {
  const viewport = useViewport();
  const width = useSyncExternalStore(onResize, () => innerWidth);
  const viewportClass = viewport === "phone" ? "mobile" : viewport;
  return {
    width,
    viewportClass,
    isMobile: viewportClass === "mobile",
    isTablet: viewportClass === "tablet",
    isDesktop: viewportClass === "desktop",
  };
}
