/*
 * Draws a small rounded label with an optional icon and a button that removes it. It keeps no
 * state of its own: pressing the button only calls `onRemove`, and the chip stays until its caller
 * stops rendering it.
 */
import { X, type LucideIcon } from "lucide-react";
import type { Tone } from "../../kit/tone.ts";

interface ComposerChipProps {
  tone: Tone;
  icon?: LucideIcon;
  /**
   * Plain text only, since it is also built into the button's spoken label, as in "Turn it off:
   * Your camera is on".
   */
  children: string;
  /** Its tooltip. */
  description?: string;
  /** What its button does. */
  removeLabel: string;
  onRemove: () => void;
}

/** Something small that goes with the next message. */
export function ComposerChip({ tone, icon: Icon, children, description, removeLabel, onRemove }: ComposerChipProps) {
  return (
    <span
      data-tone={tone}
      title={description}
      className="flex h-6 w-fit max-w-full items-center gap-1.5 rounded-full border border-tone/30 bg-tone/12 pl-2 text-label font-medium pointer-coarse:h-8"
    >
      {Icon && <Icon aria-hidden className="size-3.5 text-tone" />}
      <span className="max-w-96 truncate">{children}</span>
      <button
        type="button"
        title={removeLabel}
        aria-label={`${removeLabel}: ${children}`}
        onClick={onRemove}
        className="touch-target flex size-6 shrink-0 items-center justify-center rounded-full text-soft hover:text-strong pointer-coarse:size-8"
      >
        <X aria-hidden className="size-3" />
      </button>
    </span>
  );
}
