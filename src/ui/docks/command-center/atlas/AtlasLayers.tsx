import { useState } from "react";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { findAtlasPath } from "#workbench/atlas/atlas-subtree.ts";
import type { AtlasLayer } from "#workbench/atlas/atlas-types.ts";
import { chooseAtlasNode } from "#workbench/atlas/card-of-node.ts";
import { ScrollArea } from "../../../kit/layout/ScrollArea.tsx";
import type { DockWorkspacePlan } from "../../app/workspace-plan.ts";
import { assignSection, type AssignableBot } from "./assign-section.ts";
import { AtlasLayerZoom } from "./AtlasLayerZoom.tsx";
import { AtlasSectionTree } from "./AtlasSectionTree.tsx";
import { BotDropBar } from "./BotDropBar.tsx";
import { BranchBar } from "./BranchBar.tsx";
import { NoticeBanner, useNotices } from "./Notice.tsx";
import { SectionMap } from "./SectionMap.tsx";
import { useAppMap } from "./use-app-map.ts";

interface AtlasLayersProps {
  cwd: string;
  plan: DockWorkspacePlan;
  layer: AtlasLayer;
  onLayerChange: (layer: AtlasLayer) => void;
  onOpenLivePage: () => void;
}

/** The map as a whole, one layer at a time. */
export function AtlasLayers({ cwd, plan, layer, onLayerChange, onOpenLivePage }: AtlasLayersProps) {
  const { nodes, activeCardId } = useAppMap();
  const notices = useNotices();
  const [depth, setDepth] = useState(0);
  const shown = { nodes: nodes[layer], chosenId: activeCardId, onChoose: chooseAtlasNode };
  const assign = (bot: AssignableBot, card: DroppedAtlasCard) => void notices.run(() => assignSection(cwd, plan.planId, bot, card));
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <NoticeBanner {...notices} />
      <AtlasLayerZoom layer={layer} onLayerChange={onLayerChange} onZoom={setDepth}>
        {layer === "orb" ? (
          <SectionMap label="Sections" depth={depth} {...shown} />
        ) : (
          <ScrollArea><AtlasSectionTree label={layer === "architecture" ? "Code" : "Sections"} layer={layer} {...shown} /></ScrollArea>
        )}
      </AtlasLayerZoom>
      <BranchBar
        cwd={cwd}
        layer={layer}
        title={plan.planTitle}
        node={findAtlasPath(nodes[layer], activeCardId).at(-1)}
        notices={notices}
        onAssign={assign}
        onOpenLivePage={onOpenLivePage}
      />
      <BotDropBar onAssign={assign} />
    </div>
  );
}
