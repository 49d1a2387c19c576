/*
 * Draws one reviewer as a card that can be seated and given a thinking level and, in a council, a
 * lens. The card keeps no state: it reads the preferences and the seated targets, and its controls
 * write back through the functions in `seat-choices.ts`. The button with the reviewer's name
 * stretches an invisible layer over the whole card. Other controls are lifted above that layer
 * with `relative z-1`, and a new one needs the same, or its clicks would seat the reviewer
 * instead.
 */
import { Check } from "lucide-react";
import type { CouncilTarget } from "#plans/council/council-types.ts";
import { classes } from "../../../kit/classes.ts";
import { Select } from "../../../kit/fields/Select.tsx";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { lensOptions, levelOptions } from "../council-words.ts";
import { useCouncilSeats } from "../use-council-seats.ts";
import { chooseLens, chooseLevel, chooseSeat, levelOf } from "./seat-choices.ts";

interface SeatCardProps {
  target: CouncilTarget;
  /** Where the reviewer is. */
  kind: string;
  /**
   * Shown beside the name whether or not the reviewer is seated, unlike `kind`, which gives way to
   * "Selected".
   */
  badge: string;
  note?: string;
}

/** A reviewer that can be chosen: a click anywhere on it, but for its own controls. */
export function SeatCard({ target, kind, badge, note }: SeatCardProps) {
  const { id, label, modelId } = target;
  const { prefs, targets } = useCouncilSeats();
  // Of several that were chosen for a council, one alone is the first.
  const isSelected = prefs.selectedTargetIds.includes(id) && targets.some((seated) => seated.id === id);
  // Passing `prefs` keeps the level in step with the rest of this render; without it, `levelOf`
  // would read the store by itself.
  const level = levelOf(id, prefs);

  // The lens appears only on a selected card in council mode. Thinking levels appear on selected
  // cards and also on unselected ones of the `local_ollama` backend, so a level can be set there
  // before the reviewer is seated. Where the label differs from the model id, screen readers hear
  // the id as well.
  return (
    <li
      className={classes(
        "relative flex flex-col gap-1.5 rounded-control border p-2.5 transition-colors",
        isSelected ? "border-accent/50 bg-accent/6" : "border-line bg-window hover:border-line-strong",
      )}
    >
      <div className="flex min-h-6 items-center gap-2">
        <span className={classes("caps flex-1", isSelected && "text-accent!")}>{isSelected ? "Selected" : kind}</span>
        {isSelected && prefs.mode === "council" && (
          <span className="relative z-1 min-w-0">
            <Select
              label={`What ${label} looks at`}
              options={lensOptions}
              value={target.roleLens ?? "scale_cost"}
              onChange={(lens) => chooseLens(id, lens)}
            />
          </span>
        )}
        <span
          aria-hidden
          className={classes(
            "grid size-4 shrink-0 place-items-center rounded-full border",
            isSelected ? "border-accent bg-accent text-on-accent" : "border-faint",
          )}
        >
          {isSelected && <Check strokeWidth={3} className="size-3" />}
        </span>
      </div>
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <button
          type="button"
          aria-pressed={isSelected}
          onClick={() => chooseSeat(id, !isSelected)}
          className="min-w-0 text-left font-medium wrap-anywhere outline-none after:absolute after:inset-0 after:rounded-control focus-visible:after:outline-2 focus-visible:after:outline-accent"
        >
          {label}
          {label !== modelId && <span className="sr-only">{` (${modelId})`}</span>}
        </button>
        <Pill>{badge}</Pill>
      </div>
      {(isSelected || target.backend === "local_ollama") && (
        <div className="flex items-center gap-1 text-soft">
          <span className="mr-1">Reasoning:</span>
          {levelOptions.map(({ value, label: meaning, short }) => (
            <button
              key={value}
              type="button"
              title={meaning}
              aria-pressed={level === value}
              onClick={() => chooseLevel(id, value)}
              className="relative z-1 h-control-small rounded-inner px-2 transition-colors hover:text-strong aria-pressed:bg-press aria-pressed:font-medium aria-pressed:text-accent"
            >
              {short}
            </button>
          ))}
        </div>
      )}
      {note && <p className="text-label text-soft">{note}</p>}
    </li>
  );
}
