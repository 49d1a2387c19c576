/*
 * Draws a button that shows only an icon, with its label as both tooltip and accessible name. A
 * run of the click handler or of the form around it marks the button as busy.
 */
import type { LucideIcon } from "lucide-react";
import type { ComponentProps } from "react";
import { classes } from "../classes.ts";
import { useFormRun, useOneRun } from "../hooks/use-one-run.ts";
import { Tooltip } from "../overlays/Tooltip.tsx";
import { buttonKindLook, buttonLook, type ButtonKind, type ButtonSize } from "./button-look.ts";

/**
 * Children are left out of the props, since the icon is the whole content.
 */
interface IconButtonProps extends Omit<ComponentProps<"button">, "children"> {
  icon: LucideIcon;
  /** What it does, as its tooltip and its accessible name. */
  label: string;
  /** Shown in the tooltip, such as "Ctrl K". */
  keys?: string;
  kind?: ButtonKind;
  size?: ButtonSize;
  /** For a button that stays switched on. */
  isPressed?: boolean;
}

const sizeLook: Record<ButtonSize, string> = {
  small: "size-control-small rounded-[7px]",
  normal: "size-control rounded-control",
};

/**
 * The order of the props matters: `rest` comes after the aria attributes and can replace them, but
 * `onClick` and the classes come last, so a caller's handler runs only through `start`.
 */
export function IconButton({
  icon: Icon,
  label,
  keys,
  kind = "quiet",
  size = "normal",
  isPressed,
  type = "button",
  className,
  onClick,
  ...rest
}: IconButtonProps) {
  const { isRunning, start } = useOneRun(onClick, label);
  const isFormRunning = useFormRun(type);
  // Being busy changes the look and `aria-busy` here; it doesn't disable the button.
  const isBusy = isRunning || isFormRunning;
  return (
    <Tooltip text={label} keys={keys}>
      <button
        type={type}
        aria-label={label}
        aria-pressed={isPressed}
        aria-busy={isBusy || undefined}
        {...rest}
        onClick={start}
        className={classes(buttonLook, buttonKindLook[kind], sizeLook[size], isBusy && "busy-line", className)}
      >
        <Icon aria-hidden />
      </button>
    </Tooltip>
  );
}
