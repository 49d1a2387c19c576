import { classes } from "../classes.ts";

/** Keeps the place of what still loads; give it the size of that by `className`. */
export function Skeleton({ className }: { className: string }) {
  return <span aria-hidden className={classes("block animate-breathe rounded-inner bg-press", className)} />;
}
