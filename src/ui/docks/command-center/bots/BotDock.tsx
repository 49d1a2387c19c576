/*
 * Draws the entries as a row of small buttons that scrolls sideways. The row keeps no choice of
 * its own: a click hands the entry to the owner's `onChoose`, and the new `focusedId` comes back
 * as a prop. Dragging goes through `useCardDrop`, which knows the entry under the card and calls
 * `onDrop` once a card could be read. Counts and progress are worked out anew from the props on
 * each render.
 */
import type { AtlasSectionAssignment } from "#common/operations/atlas-operations.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { classes } from "../../../kit/classes.ts";
import { Tooltip } from "../../../kit/overlays/Tooltip.tsx";
import { ProgressBar } from "../../../kit/signs/ProgressBar.tsx";
import { assignmentsOf, dockProgress, type BotDockEntry } from "./bot-dock-entry.ts";
import { EntryFace } from "./EntryFace.tsx";
import { useCardDrop } from "./use-card-drop.ts";

export interface BotListProps {
  entries: readonly BotDockEntry[];
  assignments: readonly AtlasSectionAssignment[];
  /**
   * Undefined presses no button. An id that isn't among the entries does the same.
   */
  focusedId: string | undefined;
  onChoose: (entry: BotDockEntry) => void;
  onDrop: (entry: BotDockEntry, card: DroppedAtlasCard) => void;
}

/** Who can work on the app. A card of the map dropped onto one gives him that section. */
export function BotDock({ entries, assignments, focusedId, onChoose, onDrop }: BotListProps) {
  // `dropPlace` goes on the whole list item, so the card may be let go anywhere on it, while
  // `idUnderCard` colours the button inside.
  const { idUnderCard, dropPlace } = useCardDrop(onDrop);
  return (
    <ul aria-label="Bots" className="flex shrink-0 scrollbar-none fade-cut-ends gap-1 overflow-x-auto border-b border-line px-2 py-1.5">
      {entries.map((entry) => {
        const { id, name, isExternalMcp, connected } = entry;
        // Steers the spoken label, the dot and the badge together. At 0 the badge is gone and the
        // label is the bare name, yet a connected program still gets the "done" dot.
        const count = assignmentsOf(entry, assignments).length;
        // From 0 to 100, while the bar is given a share: 3 of 4 steps done make 75, passed on as
        // 0.75. At 0 there is no bar, so a bot without a checklist looks like one that hasn't
        // finished a step.
        const progress = dockProgress(entry);
        return (
          <li key={id} {...dropPlace(entry)}>
            <Tooltip text={`${name}${isExternalMcp ? " (MCP Connected)" : ""} — Click to view 2D active tasks · Drag any card here to assign`}>
              <button
                type="button"
                data-tone="done"
                aria-pressed={id === focusedId}
                aria-label={count > 0 ? `${name}, ${count} assigned` : name}
                onClick={() => onChoose(entry)}
                className={classes(
                  "flex w-18 flex-col items-center gap-1 rounded-control border px-1.5 pt-1.5 pb-1 transition-colors -outline-offset-2 hover:bg-hover",
                  id === idUnderCard ? "border-accent bg-accent/12" : id === focusedId ? "border-tone/60 bg-tone/10" : "border-transparent",
                )}
              >
                <span className="relative">
                  <EntryFace entry={entry} sizePx={36} />
                  <span data-tone={count > 0 || (isExternalMcp && connected) ? "done" : "waiting"} className="absolute -right-0.5 -bottom-0.5 size-2.5 rounded-full border-2 border-pane bg-tone" />
                  {count > 0 && <span className="absolute -top-1 -right-1.5 min-w-4 rounded-full bg-accent px-1 text-center text-[10px] leading-4 font-semibold text-on-accent">{count}</span>}
                </span>
                <span className="max-w-full truncate text-label">{name.split(/\s+/)[0]}</span>
                {isExternalMcp && <span className="caps text-[9px]">MCP</span>}
                {progress > 0 && <ProgressBar label={`Progress of ${name}`} value={progress / 100} tone="done" isThin />}
              </button>
            </Tooltip>
          </li>
        );
      })}
    </ul>
  );
}
