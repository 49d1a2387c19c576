/*
 * Draws the readiness score as a ring that fills clockwise from the top, with the number in its
 * middle.
 */
import type { CouncilRun } from "#plans/council/council-types.ts";
import { readinessOf } from "./readiness.ts";

const radius = 23;
/**
 * The circumference, about 144.5. One dash of this length covers the whole circle, and the offset
 * hides the rest: a score of 75 shifts it by a quarter, about 36.1.
 */
const length = 2 * Math.PI * radius;

/** How ready the plan is, from 0 to 100. Nothing where no reviewer gave a score. */
export function ReadinessRing({ run }: { run: Pick<CouncilRun, "verdict" | "readinessScore"> }) {
  const { score, tone } = readinessOf(run);
  // Compared with undefined on purpose, as a score of 0 must still draw an empty ring.
  if (score === undefined) return null;
  const circle = { cx: 28, cy: 28, r: radius, fill: "none", stroke: "currentColor", strokeWidth: 4.5 };
  return (
    <div data-tone={tone} className="relative grid size-14 shrink-0 place-items-center">
      <svg role="img" aria-label={`Readiness score ${score}`} viewBox="0 0 56 56" className="absolute inset-0 -rotate-90 text-tone">
        <circle {...circle} className="text-press" />
        <circle {...circle} strokeDasharray={length} strokeDashoffset={length * (1 - score / 100)} className="transition-[stroke-dashoffset] duration-280" />
      </svg>
      <span aria-hidden className="relative text-center leading-none">
        <span className="block font-semibold tabular-nums">{score}</span>
        <span className="text-[9px] text-soft">Score</span>
      </span>
    </div>
  );
}
