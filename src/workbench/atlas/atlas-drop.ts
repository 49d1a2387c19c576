import { z } from "zod";
import { parseJson } from "#common/text/parse-json.ts";
import { appAtlas } from "./app-atlas.ts";
import { summarizeSubtree } from "./atlas-subtree.ts";
import { atlasCardType, type AtlasCardDragPayload, type AtlasLayer, type AtlasNode } from "./atlas-types.ts";

const droppedCardSchema = z.object({
  sectionId: z.string().min(1),
  sectionTitle: z.string().catch(""),
  route: z.string().catch(""),
  projectPath: z.string().optional().catch(undefined),
});

/** What counts of a card that was dropped. It may come from any page or program: the rest the host takes from its own map. */
export type DroppedAtlasCard = z.infer<typeof droppedCardSchema>;

export function atlasCardPayload(node: AtlasNode, layer: AtlasLayer): AtlasCardDragPayload {
  const { files, descendantCount } = summarizeSubtree(node);
  return {
    sectionId: node.id,
    sectionSlug: node.slug,
    sectionTitle: node.title,
    route: node.route,
    status: node.status,
    files,
    layer,
    descendantCount,
    subtreeNode: node,
    projectPath: appAtlas.getState().cwd,
  };
}

/** Null when something else was dropped. */
export function readAtlasDrop({ dataTransfer }: { dataTransfer: Pick<DataTransfer, "getData"> | null }): DroppedAtlasCard | null {
  const text = dataTransfer?.getData(atlasCardType) || dataTransfer?.getData("text/plain");
  return droppedCardSchema.safeParse(parseJson(text ?? "")).data ?? null;
}
