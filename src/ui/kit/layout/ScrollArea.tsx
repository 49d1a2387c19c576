import type { ComponentProps } from "react";
import { classes } from "../classes.ts";

interface ScrollAreaProps extends ComponentProps<"div"> {
  /** Names it where nothing inside takes the focus, as in a log: the keyboard can then scroll it. */
  label?: string;
}

/** Scrolls what doesn't fit. In a column it takes the height that is left. */
export function ScrollArea({ label, className, ...rest }: ScrollAreaProps) {
  return (
    <div
      {...(label && { role: "region", "aria-label": label, tabIndex: 0 })}
      {...rest}
      className={classes("min-h-0 flex-1 overflow-auto overscroll-contain -outline-offset-2", className)}
    />
  );
}
