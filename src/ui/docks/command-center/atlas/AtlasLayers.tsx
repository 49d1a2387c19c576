/*
 * Puts the layered map between a notice banner and the bars that act on the chosen branch.
 * Choosing a node goes to the atlas, comes back as `activeCardId`, and is looked up in the current
 * layer for `BranchBar`. The root is `relative` because `BotDropBar` lays itself over its lower
 * edge.
 */
import { shownProject } from "#projects/chats/project-on-screen.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { findAtlasPath } from "#workbench/atlas/atlas-subtree.ts";
import type { AtlasLayer } from "#workbench/atlas/atlas-types.ts";
import { chooseAtlasNode } from "#workbench/atlas/card-of-node.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import type { DockWorkspacePlan } from "../../app/workspace-plan.ts";
import { assignSection, type AssignableBot } from "./assign-section.ts";
import { BotDropBar } from "./BotDropBar.tsx";
import { BranchBar } from "./BranchBar.tsx";
import { LayeredMap } from "./LayeredMap.tsx";
import { NoticeBanner, useNotices } from "./Notice.tsx";
import { useAppMap } from "./use-app-map.ts";

interface AtlasLayersProps {
  cwd: string;
  plan: DockWorkspacePlan;
  /**
   * Owned by the parent. It also picks the tree in which the active card is sought: if the card
   * isn't in that layer, the bar gets no node and speaks of the whole project.
   */
  layer: AtlasLayer;
  onLayerChange: (layer: AtlasLayer) => void;
  onOpenLivePage: () => void;
}

/** The map with what the owner can do with the branch that he has chosen. */
export function AtlasLayers({ cwd, plan, layer, onLayerChange, onOpenLivePage }: AtlasLayersProps) {
  const map = useAppMap();
  // A missing or empty name falls back to the plan's title.
  const projectName = useServiceState(shownProject, (project) => project?.name);
  const notices = useNotices();
  // Drops on the bar and picks from the branch's menu both end here, and so share one banner.
  const assign = (bot: AssignableBot, card: DroppedAtlasCard) => void notices.run(() => assignSection({ cwd, planId: plan.planId }, bot, card));
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <NoticeBanner {...notices} />
      <LayeredMap map={map} layer={layer} onLayerChange={onLayerChange} onChoose={chooseAtlasNode} />
      <BranchBar
        cwd={cwd}
        layer={layer}
        title={projectName || plan.planTitle}
        node={findAtlasPath(map.nodes[layer], map.activeCardId).at(-1)}
        notices={notices}
        onAssign={assign}
        onOpenLivePage={onOpenLivePage}
      />
      <BotDropBar onAssign={assign} />
    </div>
  );
}
