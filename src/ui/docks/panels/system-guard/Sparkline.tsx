/*
 * Draws a row of numbers as a line in a small stretched SVG, with the point arithmetic in a
 * function of its own that can be tested without rendering.
 */
import type { Tone } from "../../../kit/tone.ts";

const [width, height, margin] = [140, 30, 2];

interface SparklineProps {
  values: readonly number[];
  /** The top of the scale, unless a value is higher. */
  max?: number;
  tone?: Tone;
}

export function Sparkline({ values, max = 100, tone = "done" }: SparklineProps) {
  // One value makes no line, and the spacing below would divide by zero.
  if (values.length < 2) return <p className="h-8 text-label text-soft">sampling...</p>;
  return (
    <svg aria-hidden data-tone={tone} viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none" className="h-8 w-full text-tone">
      <polyline points={sparklinePoints(values, max)} fill="none" stroke="currentColor" strokeWidth={1.75} vectorEffect="non-scaling-stroke" />
    </svg>
  );
}

export function sparklinePoints(values: readonly number[], max: number): string {
  // At least 1, so that values and max of 0 don't divide by zero.
  const top = Math.max(1, max, ...values);
  const round = (length: number) => Math.round(length * 10) / 10;
  return values.map((value, at) => {
    const share = Math.min(top, Math.max(0, value)) / top;
    // The y axis points down, so the share is taken off the height: 50 of 100 gives 30 - 13 - 2 =
    // 15.
    return `${round((at / (values.length - 1)) * width)},${round(height - share * (height - 2 * margin) - margin)}`;
  }).join(" ");
}
