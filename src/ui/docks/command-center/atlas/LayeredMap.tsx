/*
 * Draws one layer of the app's map inside a zoom frame. The caller holds the chosen layer, which
 * picks the node list: "orb" goes to the ball, the other two to a section tree. Only the zoom
 * depth is kept here; it travels from the frame to the ball, and the trees do without it.
 */
import { Map as MapSign } from "lucide-react";
import { useState } from "react";
import type { AtlasLayer, AtlasNode } from "#workbench/atlas/atlas-types.ts";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import { ScrollArea } from "../../../kit/layout/ScrollArea.tsx";
import { AtlasLayerZoom } from "./AtlasLayerZoom.tsx";
import { AtlasSectionTree } from "./AtlasSectionTree.tsx";
import { SectionMap } from "./SectionMap.tsx";
import type { AppMap } from "./use-app-map.ts";

/**
 * `satisfies` rejects a value that is no `AtlasLayer`, while `as const` keeps the literal types. A
 * layer left out of the list is not reported.
 */
export const layerOptions = [
  { value: "orb", label: "Map" }, { value: "human_tree", label: "Pages" }, { value: "architecture", label: "Code" },
] as const satisfies readonly { value: AtlasLayer; label: string }[];

interface LayeredMapProps {
  map: AppMap;
  layer: AtlasLayer;
  onLayerChange: (layer: AtlasLayer) => void;
  onChoose: (node: AtlasNode) => void;
}

/** The whole app, one layer at a time. */
export function LayeredMap({ map: { nodes, activeCardId }, layer, onLayerChange, onChoose }: LayeredMapProps) {
  const [depth, setDepth] = useState(0);
  const shown = { nodes: nodes[layer], chosenId: activeCardId, onChoose };
  return (
    <AtlasLayerZoom layer={layer} onLayerChange={onLayerChange} onZoom={setDepth}>
      {shown.nodes.length === 0 ? (
        layer === "architecture" ? <EmptyState icon={MapSign}>No code stands beside the pages yet.</EmptyState> : <NoPages />
      ) : layer === "orb" ? (
        <SectionMap label="Sections" depth={depth} {...shown} />
      ) : (
        <ScrollArea><AtlasSectionTree label={layer === "architecture" ? "Code" : "Sections"} layer={layer} {...shown} /></ScrollArea>
      )}
    </AtlasLayerZoom>
  );
}

/**
 * Stands in for both the "orb" and the "human_tree" layer when they have no nodes.
 */
export function NoPages() {
  return <EmptyState icon={MapSign}>This project has no pages yet. Tell the chat what your app should do.</EmptyState>;
}
