import type { LucideIcon } from "lucide-react";
import type { ComponentProps } from "react";
import { classes } from "../classes.ts";
import { useFormRun, useOneRun } from "../hooks/use-one-run.ts";
import { useSeen } from "../hooks/use-seen.ts";
import { buttonKindLook, buttonLook, type ButtonKind, type ButtonSize } from "./button-look.ts";

interface ButtonProps extends ComponentProps<"button"> {
  /** One primary button a card, dialog or panel. */
  kind?: ButtonKind;
  size?: ButtonSize;
  icon?: LucideIcon;
  /** The work it began still runs: it keeps label, width and focus, and takes no further click. A click handler or a form that gives back its promise needs no such sign. */
  isBusy?: boolean;
  /** A click begins anew while it is busy, as a search does with other words. */
  takesNext?: boolean;
  /** What a yes here would allow. Until the owner can have read it, no click counts. */
  answers?: unknown;
}

const sizeLook: Record<ButtonSize, string> = {
  small: "h-control-small gap-1 rounded-[7px] px-2",
  normal: "h-control gap-1.5 rounded-control px-3",
};

export function Button({
  kind = "secondary",
  size = "normal",
  icon: Icon,
  isBusy: isBusyOtherwise = false,
  takesNext = false,
  answers,
  type = "button",
  disabled = false,
  className,
  onClick,
  children,
  ...rest
}: ButtonProps) {
  const { isRunning, start } = useOneRun(onClick, typeof children === "string" ? children : undefined);
  const isFormRunning = useFormRun(type);
  const isBusy = isBusyOtherwise || isRunning || isFormRunning;
  const isWaiting = isBusy && !takesNext;
  const takesClicks = useSeen(answers) && !isWaiting;
  return (
    <button
      {...rest}
      type={type}
      // It would lose the focus, as where the work has begun by clearing the field.
      disabled={disabled && !isWaiting}
      aria-busy={isBusy || undefined}
      aria-disabled={!takesClicks || undefined}
      onClick={(event) => {
        // The second click of a double click is no second wish.
        if (takesClicks && event.detail < 2) start(event);
        else event.preventDefault();
      }}
      className={classes(buttonLook, buttonKindLook[kind], sizeLook[size], isBusy && "busy-line", className)}
    >
      {Icon && <Icon aria-hidden className="-ml-0.5" />}
      {children}
    </button>
  );
}
