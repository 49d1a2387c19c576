import type { ReactNode } from "react";
import { StatusDot } from "../signs/StatusDot.tsx";
import type { Tone } from "../tone.ts";

interface StatusLineProps {
  tone?: Tone;
  /** How it stands, in one short sentence. */
  children: string;
  /** Figures at the right: "3 of 8", "12 s". */
  figures?: ReactNode;
  /** It changes too often to be read out. */
  isSilent?: boolean;
}

export function StatusLine({ tone = "neutral", children, figures, isSilent }: StatusLineProps) {
  return (
    <div data-tone={tone} className="flex min-w-0 items-center gap-2 text-soft">
      <StatusDot />
      <output aria-live={isSilent ? "off" : undefined} title={children} className="min-w-0 flex-1 truncate">
        {children}
      </output>
      {figures && <span className="shrink-0 tabular-nums">{figures}</span>}
    </div>
  );
}
