import { atlasZoomLayers, type AtlasLayer } from "#workbench/atlas/atlas-types.ts";

export interface ZoomStep {
  layer: AtlasLayer;
  direction: "in" | "out";
  /** How far the map comes closer while the layer changes. */
  depth: number;
}

const restMs = 320;

/** Makes of the wheel's many small turns single steps from layer to layer. */
export function makeZoomSteps(now: () => number = () => performance.now()) {
  let lastStepAt = -Infinity;

  return (current: string, deltaY: number): ZoomStep | null => {
    if (now() - lastStepAt < restMs) return null;
    lastStepAt = now();
    const index = atlasZoomLayers.indexOf((current === "backend_tree" ? "human_tree" : current) as AtlasLayer);
    if (index < 0 || deltaY === 0) return null;
    const layer = atlasZoomLayers[index + (deltaY < 0 ? 1 : -1)];
    if (!layer) return null;
    return deltaY < 0 ? { layer, direction: "in", depth: 1.8 } : { layer, direction: "out", depth: -1.6 };
  };
}
