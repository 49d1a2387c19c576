import { usePaneResize } from "../hooks/use-pane-resize.ts";
import { classes } from "../classes.ts";

interface PaneStripProps {
  /** What it changes: "Width of the sidebar". */
  label: string;
  /** Where to drag so that the pane grows. */
  grows: "left" | "right" | "up" | "down";
  size: number;
  min: number;
  max: number;
  onResize: (size: number) => void;
  /** For a pane that folds away: Enter folds and unfolds it. */
  onToggle?: () => void;
}

/** The line between two panes; dragging it, or the arrow keys on it, changes the size of one of them. */
export function PaneStrip({ label, grows, size, min, max, onResize, onToggle }: PaneStripProps) {
  const isUpright = grows === "left" || grows === "right";
  const direction = grows === "right" || grows === "down" ? 1 : -1;
  const begin = () => (distance: number) => {
    onResize(Math.round(Math.min(max, Math.max(min, size + direction * distance))));
  };
  const strip = usePaneResize(isUpright ? "x" : "y", begin, onToggle);

  return (
    <div
      {...strip}
      aria-label={label}
      aria-valuenow={size}
      aria-valuemin={min}
      aria-valuemax={max}
      className={classes(
        "relative z-1 shrink-0 touch-none bg-line transition-colors outline-none hover:bg-accent/60 focus-visible:bg-accent active:bg-accent",
        "before:absolute before:content-['']",
        isUpright
          ? "w-px cursor-col-resize before:inset-y-0 before:-inset-x-[3px] pointer-coarse:before:-inset-x-3"
          : "h-px cursor-row-resize before:inset-x-0 before:-inset-y-[3px] pointer-coarse:before:-inset-y-3",
      )}
    />
  );
}
