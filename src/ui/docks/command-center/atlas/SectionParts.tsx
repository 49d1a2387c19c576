/*
 * A row of buttons for choosing the whole section or one of its direct children. The section's own
 * node comes first and reads "All of it"; a click passes the node to the caller, who sends the
 * choice back as `chosenId`.
 */
import type { AtlasNode } from "#workbench/atlas/atlas-types.ts";
import { atlasStatusStyle } from "#workbench/atlas/atlas-status-style.ts";
import { classes } from "../../../kit/classes.ts";
import { StatusDot } from "../../../kit/signs/StatusDot.tsx";

interface SectionPartsProps {
  section: AtlasNode;
  chosenId: string;
  onChoose: (node: AtlasNode) => void;
}

/** The section as a whole, and each place in it that has a route or folder of its own. */
export function SectionParts({ section, chosenId, onChoose }: SectionPartsProps) {
  // Without children the row would offer the whole section alone, which is no choice.
  if (section.children.length === 0) return null;
  return (
    <ul aria-label={`Parts of ${section.title}`} className="flex flex-wrap gap-1">
      {[section, ...section.children].map((node) => {
        // Each button shows its own node's status, so a part can differ from its section. If
        // `chosenId` is a node deeper than the children, no button is pressed.
        const { label, tone } = atlasStatusStyle(node.status);
        return (
          <li key={node.id} className="max-w-full">
            <button
              type="button"
              aria-pressed={node.id === chosenId}
              title={node.route}
              onClick={() => onChoose(node)}
              className={classes(
                "flex h-control-small max-w-full items-center gap-1.5 rounded-full border px-2.5 transition-colors",
                node.id === chosenId ? "border-accent/60 bg-accent/12" : "border-line text-soft hover:border-line-strong hover:text-strong",
              )}
            >
              <StatusDot tone={tone} label={label} />
              <span className="truncate">{node === section ? "All of it" : node.title}</span>
            </button>
          </li>
        );
      })}
    </ul>
  );
}
