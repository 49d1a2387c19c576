import type { LucideIcon } from "lucide-react";
import type { ComponentProps } from "react";
import { classes } from "../classes.ts";
import { buttonKindLook, buttonLook, type ButtonKind, type ButtonSize } from "./button-look.ts";

interface ButtonProps extends ComponentProps<"button"> {
  /** One primary button a card, dialog or panel. */
  kind?: ButtonKind;
  size?: ButtonSize;
  icon?: LucideIcon;
  /** The work it began still runs: it keeps label, width and focus, and takes no further click. */
  isBusy?: boolean;
}

const sizeLook: Record<ButtonSize, string> = {
  small: "h-control-small gap-1 rounded-[7px] px-2",
  normal: "h-control gap-1.5 rounded-control px-3",
};

export function Button({
  kind = "secondary",
  size = "normal",
  icon: Icon,
  isBusy = false,
  className,
  onClick,
  children,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      aria-busy={isBusy || undefined}
      aria-disabled={isBusy || undefined}
      onClick={isBusy ? (event) => event.preventDefault() : onClick}
      className={classes(buttonLook, buttonKindLook[kind], sizeLook[size], isBusy && "busy-line", className)}
    >
      {Icon && <Icon aria-hidden className="-ml-0.5" />}
      {children}
    </button>
  );
}
