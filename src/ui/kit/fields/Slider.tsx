/*
 * Draws a slider with its figure beside it, both from the `value` that the parent holds. Radix
 * works with a list of thumbs, so the one number is wrapped on the way in and unwrapped on the way
 * out.
 */
import * as Radix from "radix-ui/slider";

interface SliderProps {
  label: string;
  value: number;
  onChange: (value: number) => void;
  min: number;
  max: number;
  step?: number;
  /** How the figure reads beside it: "1.2×", "80 %". */
  format?: (value: number) => string;
}

export function Slider({ label, value, onChange, min, max, step = 1, format = String }: SliderProps) {
  // Keeps the track from changing its length as the figure grows. From 0 to 100 with `String`, the
  // texts have 1 and 3 characters, so 3 are reserved. It is a minimum: a longer text in between
  // still gets its room.
  const widest = Math.max(format(min).length, format(max).length);
  return (
    <span className="flex h-control items-center gap-3">
      <Radix.Root
        value={[value]}
        onValueChange={([next]) => next !== undefined && onChange(next)}
        min={min}
        max={max}
        step={step}
        className="relative flex h-full flex-1 touch-none items-center select-none"
      >
        <Radix.Track className="relative h-1 w-full overflow-hidden rounded-full bg-press">
          <Radix.Range className="absolute h-full bg-accent" />
        </Radix.Track>
        <Radix.Thumb
          aria-label={label}
          aria-valuetext={format(value)}
          className="touch-target block size-3.5 rounded-full border-2 border-raised bg-accent transition-shadow hover:ring-4 hover:ring-accent/15 active:ring-6 active:ring-accent/20"
        />
      </Radix.Root>
      <output style={{ minWidth: `${widest}ch` }} className="text-right text-soft tabular-nums">
        {format(value)}
      </output>
    </span>
  );
}
