/*
 * Joins the atlas with the card that the owner works on into the sections and trees that the views
 * draw. A runtime fault is known only for the active card, so it is spread here to the places on
 * the path to it.
 */
import { useMemo } from "react";
import { appAtlas, type AppAtlas } from "#workbench/atlas/app-atlas.ts";
import { findAtlasPath } from "#workbench/atlas/atlas-subtree.ts";
import type { AtlasLayer, AtlasNode, AtlasSection } from "#workbench/atlas/atlas-types.ts";
import { atlasBoard, atlasTree } from "#workbench/atlas/atlas-views.ts";
import { cardContext } from "#workbench/card-context/card-context-store.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

export interface AppMap {
  atlas: AppAtlas;
  sections: AtlasSection[];
  nodes: Record<AtlasLayer, AtlasNode[]>;
  /** The card that the owner works on, which may belong to another map. */
  activeCardId: string | null;
}

/** The map of the owner's app with what he has chosen in it. */
export function useAppMap(): AppMap {
  const atlas = useServiceState(appAtlas);
  // Id and fault are picked out as plain values, so other changes to the card don't cause the
  // trees to be built again.
  const activeCardId = useServiceState(cardContext, ({ activeCard }) => activeCard?.cardId ?? null);
  const hasFault = useServiceState(cardContext, ({ activeCard }) => activeCard?.hasRuntimeFault ?? false);
  return useMemo(() => {
    const { index, assignments } = atlas;
    if (!index) return { atlas, activeCardId, sections: [], nodes: { orb: [], human_tree: [], architecture: [] } };
    // A first tree, built without faults, serves only to find the path; the trees that are
    // returned are built from `facts`.
    const failing = hasFault ? findAtlasPath(atlasTree({ index, assignments }, "human_tree"), activeCardId) : [];
    const facts = { index, assignments, faults: new Set(failing.map(({ id }) => id)) };
    const places = atlasTree(facts, "human_tree");
    // The orb and the human tree share one array, so neither may be changed in place.
    return { atlas, activeCardId, sections: atlasBoard(facts), nodes: { orb: places, human_tree: places, architecture: atlasTree(facts, "architecture") } };
  }, [atlas, activeCardId, hasFault]);
}
