/*
 * Shows free content in a small pane beside its trigger. It is open either by its own state or by
 * the caller's, and Radix, `useBackCloses` and the content all close it through the same
 * `onOpenChange`. The content is wrapped in a new surrounding overlay, so that what opens inside
 * it finds this popover's `close` and the layer it stands on.
 */
import * as Radix from "radix-ui/popover";
import { useState, type ReactElement, type ReactNode } from "react";
import { classes } from "../classes.ts";
import { useBackCloses } from "../hooks/use-back-closes.ts";
import { SurroundingOverlayContext, useSurroundingOverlay } from "./overlay-layer.ts";

interface PopoverProps {
  /** Its name for those who can't see it. */
  label: string;
  /** The button that opens it. */
  trigger: ReactElement;
  align?: "start" | "center" | "end";
  /** The wide one is for forms. */
  size?: "normal" | "wide";
  /** For one that something else opens as well; else it opens and closes by itself. */
  isOpen?: boolean;
  onOpenChange?: (isOpen: boolean) => void;
  /**
   * As a function it receives `close`, for content that ends the popover itself, such as a form
   * after saving.
   */
  children: ReactNode | ((close: () => void) => ReactNode);
}

export function Popover({ label, trigger, align = "start", size = "normal", children, ...opening }: PopoverProps) {
  const [isOpenByItself, setIsOpenByItself] = useState(false);
  const { layer } = useSurroundingOverlay();
  // Each falls back separately, so a caller must pass both or neither. With `isOpen` alone,
  // closing would change the inner state, which nobody reads; with `onOpenChange` alone, the inner
  // state would stay false and the popover never open.
  const { isOpen = isOpenByItself, onOpenChange = setIsOpenByItself } = opening;
  const close = () => onOpenChange(false);
  useBackCloses(isOpen, close);
  return (
    <Radix.Root open={isOpen} onOpenChange={onOpenChange}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          data-overlay
          aria-label={label}
          align={align}
          sideOffset={6}
          collisionPadding={8}
          className={classes(
            layer,
            "max-h-(--radix-popover-content-available-height) max-w-[calc(100vw-16px)] animate-float overflow-auto",
            "rounded-control border border-line-strong bg-raised p-3 shadow-menu outline-none",
            size === "wide" ? "w-[440px]" : "w-72",
          )}
        >
          <SurroundingOverlayContext value={{ layer, close }}>
            {typeof children === "function" ? children(close) : children}
          </SurroundingOverlayContext>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
