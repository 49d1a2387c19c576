/**
 * Holds the class names that `Button` and `IconButton` share; each adds its own sizes for
 * `ButtonSize`.
 */
export type ButtonKind = "primary" | "secondary" | "quiet" | "danger";
export type ButtonSize = "small" | "normal";

/**
 * The border is there for each kind, and those that show none make it transparent, so that all
 * kinds measure the same. The pressed look hangs on `aria-pressed`, so a button needs only the
 * attribute, not another class.
 */
export const buttonLook =
  "touch-target inline-flex shrink-0 items-center justify-center border font-medium whitespace-nowrap select-none " +
  "transition-colors disabled:pointer-events-none disabled:opacity-40 " +
  "aria-pressed:bg-accent/12 aria-pressed:text-accent";

/** Veils over what lies below, so that a button also shows on a row that is itself lit up. */
export const buttonKindLook: Record<ButtonKind, string> = {
  primary: "border-transparent bg-accent text-on-accent hover:bg-accent-hover active:bg-accent-press",
  secondary:
    "border-line-strong/80 bg-strong/4 text-strong hover:border-line-strong hover:bg-strong/8 active:bg-strong/12 " +
    "aria-expanded:bg-strong/8 aria-pressed:border-accent/40",
  quiet:
    "border-transparent text-soft hover:bg-strong/8 hover:text-strong active:bg-strong/12 " +
    "aria-expanded:bg-strong/8 aria-expanded:text-strong",
  danger: "border-failed/30 bg-failed/12 text-failed hover:border-failed/50 hover:bg-failed/20 active:bg-failed/25",
};
