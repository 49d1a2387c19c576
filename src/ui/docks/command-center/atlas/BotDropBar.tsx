/*
 * Floats the dock's bots over the map for as long as `draggedCard` holds a card. `useCardDrop`
 * supplies the handlers for each bot, names the one under the card for its highlight, and passes a
 * drop on to `onAssign`.
 */
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { classes } from "../../../kit/classes.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { EntryFace } from "../bots/EntryFace.tsx";
import { useCardDrop } from "../bots/use-card-drop.ts";
import { useDockEntries } from "../bots/use-dock-entries.ts";
import type { AssignableBot } from "./assign-section.ts";
import { draggedCard } from "./drag-card.ts";

/** The bots, while a card is dragged: it can be dropped onto one of them. */
export function BotDropBar({ onAssign }: { onAssign: (bot: AssignableBot, card: DroppedAtlasCard) => void }) {
  const bots = useDockEntries();
  // Only whether there is a card matters here; the card itself reaches `onAssign` through
  // `useCardDrop`.
  const isDragging = useServiceState(draggedCard, ({ card }) => card !== null);
  const { idUnderCard, dropPlace } = useCardDrop(onAssign);
  // Has to come after the hooks: the component stays mounted while nothing is dragged, and React
  // needs the same hooks on each render.
  if (!isDragging) return null;
  return (
    <div className="absolute inset-x-2 bottom-2 z-1 animate-float rounded-control border border-line-strong bg-hover p-2 shadow-menu">
      <p className="caps px-1 pb-1">Drop it onto a bot</p>
      <ul className="flex flex-wrap gap-1">
        {bots.map((bot) => (
          <li
            key={bot.id}
            {...dropPlace(bot)}
            className={classes(
              "flex max-w-48 items-center gap-2 rounded-control border px-2 py-1.5",
              idUnderCard === bot.id ? "border-accent bg-accent/12" : "border-line",
            )}
          >
            <EntryFace entry={bot} sizePx={24} />
            <span className="truncate">{bot.name}</span>
          </li>
        ))}
      </ul>
    </div>
  );
}
