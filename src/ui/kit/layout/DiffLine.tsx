/*
 * Draws one line of a comparison, taking its element, colour and sign from one table by the line's
 * type.
 */
import { classes } from "../classes.ts";

interface DiffLineProps {
  type: "added" | "removed" | "unchanged";
  /**
   * Without the sign, which is drawn beside it. An empty text is drawn as a space, so that the
   * line keeps its height.
   */
  text: string;
}

/**
 * The sign is hidden from screen readers and can't be selected, so `ins` and `del` carry the
 * meaning, and copied lines hold only the text.
 */
const looks = {
  added: { Line: "ins", tone: "done", sign: "+" },
  removed: { Line: "del", tone: "failed", sign: "−" },
  unchanged: { Line: "div", tone: undefined, sign: " " },
} as const;

/** A line of a text that is compared with an earlier one. */
export function DiffLine({ type, text }: DiffLineProps) {
  const { Line, tone, sign } = looks[type];
  return (
    <Line data-tone={tone} className={classes("flex px-3 no-underline", tone ? "bg-tone/10" : "text-soft")}>
      <span aria-hidden className="w-4 shrink-0 text-tone select-none">{sign}</span>
      <span className="min-w-0 flex-1 whitespace-pre-wrap wrap-anywhere">{text || " "}</span>
    </Line>
  );
}
