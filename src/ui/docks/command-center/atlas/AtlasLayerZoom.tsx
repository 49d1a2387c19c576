import { useEffect, useRef, useState, type ReactNode } from "react";
import type { AtlasLayer } from "#workbench/atlas/atlas-types.ts";
import { makeZoomSteps } from "./zoom-step.ts";

interface AtlasLayerZoomProps {
  layer: AtlasLayer | "backend_tree";
  onLayerChange: (layer: AtlasLayer) => void;
  /** How far the map comes closer while the layer changes; 0 when it is through. */
  onZoom?: (depth: number) => void;
  children: ReactNode;
}

const animationMs = 260;

/** With Ctrl held, the wheel goes through the layers of the map. */
export function AtlasLayerZoom({ layer, onLayerChange, onZoom, children }: AtlasLayerZoomProps) {
  const area = useRef<HTMLDivElement>(null);
  const [direction, setDirection] = useState<"in" | "out" | null>(null);
  const shown = useRef({ layer, onLayerChange, onZoom });
  useEffect(() => void (shown.current = { layer, onLayerChange, onZoom }));

  useEffect(() => {
    const nextStep = makeZoomSteps();
    let timer: number | undefined;
    const turn = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return;
      event.preventDefault();
      const step = nextStep(shown.current.layer, event.deltaY);
      if (!step) return;
      setDirection(step.direction);
      shown.current.onZoom?.(step.depth);
      shown.current.onLayerChange(step.layer);
      clearTimeout(timer);
      timer = window.setTimeout(() => {
        setDirection(null);
        shown.current.onZoom?.(0);
      }, animationMs);
    };
    const element = area.current;
    // React's own listeners are passive: they can't keep the browser from zooming the whole studio.
    element?.addEventListener("wheel", turn, { passive: false });
    return () => {
      element?.removeEventListener("wheel", turn);
      clearTimeout(timer);
    };
  }, []);

  return (
    <div
      ref={area}
      data-zoom={direction ?? undefined}
      className="flex min-h-0 flex-1 flex-col transition-[scale,opacity] duration-200 data-[zoom=in]:scale-104 data-[zoom=in]:opacity-60 data-[zoom=out]:scale-96 data-[zoom=out]:opacity-60"
    >
      {children}
    </div>
  );
}
