import type { ReactNode } from "react";
import { classes } from "../classes.ts";
import { ScrollArea } from "../layout/ScrollArea.tsx";
import { Overlay } from "./Overlay.tsx";

interface DialogProps {
  isOpen: boolean;
  onClose: () => void;
  title: string;
  /** The wide one is for forms in columns, previews and lists. */
  size?: "normal" | "wide";
  /** At the right of the lower edge, the primary one last. */
  buttons?: ReactNode;
  children: ReactNode;
}

export function Dialog({ isOpen, onClose, title, size = "normal", buttons, children }: DialogProps) {
  return (
    <Overlay
      isOpen={isOpen}
      onClose={onClose}
      title={title}
      layer="z-dialog"
      className={classes(
        "inset-0 m-auto h-fit max-h-[min(85dvh,800px)] w-[calc(100vw-24px)] animate-dialog rounded-dialog border",
        size === "wide" ? "max-w-[760px]" : "max-w-[460px]",
      )}
    >
      <ScrollArea className="pr-scroll-4 pb-4 pl-4">{children}</ScrollArea>
      {buttons && <footer className="flex flex-wrap justify-end gap-2 border-t border-line px-4 py-3">{buttons}</footer>}
    </Overlay>
  );
}
