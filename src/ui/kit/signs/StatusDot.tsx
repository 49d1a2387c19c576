import type { Tone } from "../tone.ts";

interface StatusDotProps {
  /** Without one it takes the tone of what surrounds it. */
  tone?: Tone;
  /** What it means, where no text beside it says so. */
  label?: string;
}

export function StatusDot({ tone, label }: StatusDotProps) {
  return (
    <span
      data-tone={tone}
      role={label && "img"}
      aria-label={label}
      title={label}
      className="inline-block size-2 shrink-0 rounded-full bg-tone forced-color-adjust-none"
    />
  );
}
