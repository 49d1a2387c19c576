import * as Radix from "radix-ui/tooltip";
import type { FocusEvent, ReactElement } from "react";
import { classes } from "../classes.ts";
import { KeyHint } from "../signs/KeyHint.tsx";
import { useSurroundingOverlay } from "./overlay-layer.ts";

interface TooltipProps {
  text: string;
  /** Keys that do the same, such as "Ctrl K". */
  keys?: string;
  /** One element that can take the focus. */
  children: ReactElement;
}

export function Tooltip({ text, keys, children }: TooltipProps) {
  const { layer, close } = useSurroundingOverlay();
  return (
    <Radix.Root>
      <Radix.Trigger asChild onFocus={keepClosedForPointer}>
        {children}
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          sideOffset={6}
          collisionPadding={8}
          // Escape means the dialog, not the tooltip that happens to show in it.
          onEscapeKeyDown={close}
          className={classes(
            layer,
            "flex max-w-72 animate-float items-center gap-2 rounded-[7px] border border-line-strong bg-hover px-2 py-1",
            "text-control wrap-anywhere whitespace-pre-line text-strong shadow-menu select-none",
          )}
        >
          {text}
          {keys && <KeyHint keys={keys} />}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** The focus also arrives by itself, when a dialog opens or closes: no reason to explain the button. */
function keepClosedForPointer(event: FocusEvent) {
  if (!event.currentTarget.matches(":focus-visible")) event.preventDefault();
}
