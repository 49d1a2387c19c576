/*
 * Lists the app's sections as cards that can be chosen or dragged. Sections and map nodes arrive
 * as two lists and are joined by id: the section supplies what the card shows, the node is what a
 * click or a drag passes on.
 */
import { atlasStatusStyle } from "#workbench/atlas/atlas-status-style.ts";
import type { AtlasNode, AtlasSection } from "#workbench/atlas/atlas-types.ts";
import { classes } from "../../../kit/classes.ts";
import { ProgressBar } from "../../../kit/signs/ProgressBar.tsx";
import { StatusDot } from "../../../kit/signs/StatusDot.tsx";
import { dragHandle } from "./drag-card.ts";

interface SectionListProps {
  sections: readonly AtlasSection[];
  nodes: readonly AtlasNode[];
  chosenId: string | undefined;
  onChoose: (node: AtlasNode) => void;
}

export function SectionList({ sections, nodes, chosenId, onChoose }: SectionListProps) {
  return (
    <ul aria-label="Sections" className="flex flex-col gap-1.5 px-3 pt-1 pb-3">
      {sections.map((section) => {
        // A section without a node of the same id gets no card, as there would be nothing to
        // choose or drag.
        const node = nodes.find(({ id }) => id === section.id);
        return node && <SectionCard key={section.id} section={section} node={node} isChosen={section.id === chosenId} onChoose={() => onChoose(node)} />;
      })}
    </ul>
  );
}

/**
 * The list item is the drag handle, and the button's `after:absolute after:inset-0` layer
 * stretches over it, so a click anywhere on the card chooses it. That needs `relative` on the
 * item.
 */
function SectionCard({ section, node, isChosen, onChoose }: { section: AtlasSection; node: AtlasNode; isChosen: boolean; onChoose: () => void }) {
  // Status comes from the section, not the node. The progress bar uses the same tone and is left
  // out for a "ghost" and from 100 percent on; a `progressPct` of 40 reaches it as 0.4.
  const { label, tone } = atlasStatusStyle(section.status);
  return (
    <li
      {...dragHandle(node, "human_tree")}
      className={classes(
        "relative rounded-control border bg-raised px-3 py-2 transition-colors hover:border-line-strong",
        isChosen ? "border-accent/60" : "border-line",
      )}
    >
      <div className="flex items-center gap-2">
        <StatusDot tone={tone} label={label} />
        <button
          type="button"
          aria-current={isChosen || undefined}
          onClick={onChoose}
          className="min-w-0 flex-1 truncate text-left font-medium outline-none after:absolute after:inset-0 after:rounded-control focus-visible:after:outline-2 focus-visible:after:outline-accent"
        >
          {section.title}
        </button>
        {section.assignedBotLabel && <span className="max-w-28 truncate text-label text-soft">{section.assignedBotLabel}</span>}
      </div>
      {section.route && <p className="truncate pl-4 font-mono text-label text-soft">{section.route}</p>}
      {section.status !== "ghost" && section.progressPct < 100 && (
        <div className="pt-1.5 pl-4">
          <ProgressBar label={`Progress of ${section.title}`} value={section.progressPct / 100} tone={tone} isThin />
        </div>
      )}
    </li>
  );
}
