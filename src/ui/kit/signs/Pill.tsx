/*
 * Draws a short rounded label whose text, border and background follow one tone, set as
 * `data-tone`, with an optional icon in front.
 */
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import type { Tone } from "../tone.ts";

interface PillProps {
  tone?: Tone;
  icon?: LucideIcon;
  /**
   * Has to carry the meaning alone, since the icon is hidden from screen readers; text that is too
   * long gets cut off.
   */
  children: ReactNode;
}

/** A word or figure about the thing it stands beside. */
export function Pill({ tone = "neutral", icon: Icon, children }: PillProps) {
  return (
    <span
      data-tone={tone}
      className="inline-flex h-5 max-w-full shrink-0 items-center gap-1 rounded-full border border-tone/30 bg-tone/12 px-2 text-label font-medium whitespace-nowrap text-tone tabular-nums"
    >
      {Icon && <Icon aria-hidden className="-ml-0.5 size-3" />}
      <span className="truncate">{children}</span>
    </span>
  );
}
