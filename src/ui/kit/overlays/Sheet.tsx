import type { ReactNode } from "react";
import { classes } from "../classes.ts";
import { Overlay } from "./Overlay.tsx";

interface SheetProps {
  isOpen: boolean;
  onClose: () => void;
  title: string;
  /** From below for choices and details, from the left for the sidebar. */
  side?: "bottom" | "left";
  /** A pane, which brings its own padding and scrolling. */
  children: ReactNode;
}

const sideLook = {
  bottom: "inset-x-0 bottom-0 max-h-[92dvh] animate-sheet-up rounded-t-dialog border-t",
  left: "inset-y-0 left-0 w-[min(340px,88vw)] animate-sheet-right border-r",
};

/** A pane that slides over a phone's or tablet's screen. */
export function Sheet({ isOpen, onClose, title, side = "bottom", children }: SheetProps) {
  return (
    <Overlay isOpen={isOpen} onClose={onClose} title={title} layer="z-sheet" className={classes(sideLook[side], "pb-(--safe-bottom)")}>
      <div className="flex min-h-0 flex-1 flex-col border-t border-line">{children}</div>
    </Overlay>
  );
}
