/*
 * Draws the entries as a list with one row each, taking the same props as the dock so that both
 * can be fed alike. A row's assignments give its count and its lines of text, and a card held over
 * the row replaces those lines with an invitation to drop. Clicks and drops go straight to the
 * owner's callbacks.
 */
import { GitBranch } from "lucide-react";
import { classes } from "../../../kit/classes.ts";
import type { BotListProps } from "./BotDock.tsx";
import { assignmentsOf } from "./bot-dock-entry.ts";
import { useCardDrop } from "./use-card-drop.ts";

/** The same bots with what they work on. */
export function BotRoster({ entries, assignments, focusedId, onChoose, onDrop }: BotListProps) {
  // This call has a state of its own, so a card held over a row here marks nothing in the dock.
  const { idUnderCard, dropPlace } = useCardDrop(onDrop);
  return (
    <ul aria-label="Bot roster" className="flex flex-col">
      {entries.map((entry) => {
        // The count covers all of them, but only the first two are named: with five, the row says
        // "5 active" above two titles.
        const own = assignmentsOf(entry, assignments);
        // Checked before `own`, so the invitation also shows on a bot that is already busy.
        const isUnderCard = entry.id === idUnderCard;
        return (
          <li key={entry.id} {...dropPlace(entry)} className={classes("border-b border-line last:border-0", isUnderCard && "bg-accent/12")}>
            <button
              type="button"
              data-tone="done"
              aria-pressed={entry.id === focusedId}
              onClick={() => onChoose(entry)}
              className="flex w-full flex-col px-3 py-1.5 text-left transition-colors -outline-offset-2 hover:bg-hover aria-pressed:bg-tone/10"
            >
              <span className="flex w-full items-center gap-2">
                <span className="min-w-0 flex-1 truncate font-medium">{entry.name}</span>
                <span className="text-label text-soft tabular-nums">{own.length > 0 ? `${own.length} active` : "idle"}</span>
              </span>
              {isUnderCard ? (
                <span className="text-label text-accent">Drop to assign section →</span>
              ) : own.length > 0 ? (
                own.slice(0, 2).map(({ id, sectionTitle, worktreeEnabled }) => (
                  <span key={id} className="flex max-w-full items-center gap-1 text-label text-soft">
                    {worktreeEnabled && <GitBranch aria-label="In a folder of its own" className="size-3 shrink-0" />}
                    <span className="truncate">{sectionTitle}</span>
                  </span>
                ))
              ) : (
                <span className="text-label text-soft">Drag any 3D card here or pop out bot</span>
              )}
            </button>
          </li>
        );
      })}
    </ul>
  );
}
