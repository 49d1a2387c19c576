/*
 * Draws a layer as nested lists by calling `branches` again for each node's children. The chosen
 * node, the way down to it and all below it are marked differently, from sets worked out once per
 * render. Each row reports clicks through `onChoose` and carries the drag handle for its node.
 */
import { atlasStatusStyle } from "#workbench/atlas/atlas-status-style.ts";
import { collectSubtreeIds } from "#workbench/atlas/atlas-subtree.ts";
import type { AtlasLayer, AtlasNode } from "#workbench/atlas/atlas-types.ts";
import { classes } from "../../../kit/classes.ts";
import { StatusDot } from "../../../kit/signs/StatusDot.tsx";
import { dragHandle } from "./drag-card.ts";

interface AtlasSectionTreeProps {
  label: string;
  nodes: readonly AtlasNode[];
  layer: AtlasLayer;
  chosenId: string | null;
  onChoose: (node: AtlasNode) => void;
}

/** A layer of the map with its branches; each can be dragged onto a bot. */
export function AtlasSectionTree({ label, nodes, layer, chosenId, onChoose }: AtlasSectionTreeProps) {
  // With B chosen in A > B > C, B gets the stronger background and bold type, A only bold type,
  // and C only the faint background.
  const { subtreeIds, ancestorIds } = collectSubtreeIds(nodes, chosenId);

  // Ends at nodes without children, which get no inner list. The number in a row counts the node's
  // own files, not those of its children, and is blank for 0.
  const branches = (children: readonly AtlasNode[]) => children.map((node) => {
    const { label: status, tone } = atlasStatusStyle(node.status, layer, node.hasRuntimeFault);
    // `aria-current` is left off rather than set to false on the other rows, so only the chosen
    // one carries it.
    const isChosen = node.id === chosenId;
    return (
      <li key={node.id} {...dragHandle(node, layer)}>
        <button
          type="button"
          aria-current={isChosen || undefined}
          onClick={() => onChoose(node)}
          className={classes(
            "flex min-h-row w-full items-center gap-2 rounded-control px-2 text-left transition-colors -outline-offset-2 hover:bg-hover",
            isChosen ? "bg-accent/12" : subtreeIds.has(node.id) && "bg-accent/5",
          )}
        >
          <StatusDot tone={tone} label={status} />
          <span className={classes("truncate", (isChosen || ancestorIds.has(node.id)) && "font-semibold")}>{node.title}</span>
          <span className="min-w-0 flex-1 truncate font-mono text-label text-soft">{node.route}</span>
          {node.assignedBotName && <span className="max-w-28 truncate text-label text-soft">{node.assignedBotName}</span>}
          <span className="shrink-0 text-label text-soft tabular-nums" title="Files">{node.files.length || ""}</span>
        </button>
        {node.children.length > 0 && <ul className="ml-3 border-l border-line pl-2">{branches(node.children)}</ul>}
      </li>
    );
  });

  return <ul aria-label={label} className="flex flex-col p-2">{branches(nodes)}</ul>;
}
