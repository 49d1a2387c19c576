/*
 * Draws a round gauge with its label and value in the middle. The arc comes from percent and the
 * words from valueText; neither is checked against the other, so the caller keeps them in
 * agreement.
 */
import { ringOf, ringStroke } from "./ring-geometry.ts";

interface RingGaugeProps {
  label: string;
  valueText: string;
  /** Missing while it isn't known. */
  percent?: number;
  accent?: "gold" | "crimson" | "amber" | "emerald";
  /** In pixels. */
  size?: number;
}

const accentLook = { gold: "text-accent", crimson: "text-failed", amber: "text-waiting", emerald: "text-done" };

export function RingGauge({ label, valueText, percent, accent = "gold", size = 88 }: RingGaugeProps) {
  // The dash pattern is shifted by offset to leave only part of the circle drawn, and a change of
  // offset is what animates. The SVG is turned by -90 degrees so the arc begins at the top.
  const { radius, length, offset, shown } = ringOf(size, percent);
  // Both circles share this. With currentColor the track takes its own text class, while the arc
  // inherits the accent from the SVG.
  const circle = { cx: size / 2, cy: size / 2, r: radius, fill: "none", stroke: "currentColor", strokeWidth: ringStroke };
  return (
    <div className="relative grid place-items-center" style={{ width: size, height: size }}>
      <svg role="img" aria-label={`${label}: ${valueText}`} width={size} height={size} className={`absolute inset-0 -rotate-90 ${accentLook[accent]}`}>
        <circle {...circle} className="text-press" />
        {/* Rounded ends would show a dot for nothing. */}
        {shown > 0 && (
          <circle
            {...circle}
            strokeLinecap="round"
            strokeDasharray={length}
            strokeDashoffset={offset}
            className="transition-[stroke-dashoffset] duration-280 ease-[cubic-bezier(0.22,1,0.36,1)]"
          />
        )}
      </svg>
      <span aria-hidden className="text-center">
        <span className="caps block">{label}</span>
        <span className="block font-semibold tabular-nums">{valueText}</span>
      </span>
    </div>
  );
}
