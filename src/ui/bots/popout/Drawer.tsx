/*
 * A section that folds down to its title line and shows a resizable, scrolling area when opened.
 * Whether it is open is plain component state, so it starts closed on each mount; its height is
 * kept under a key of its own.
 */
import { ChevronDown, ChevronUp } from "lucide-react";
import { useState, type ReactNode } from "react";
import { useKeptSize } from "../../kit/hooks/use-kept-size.ts";
import { PaneStrip } from "../../kit/layout/PaneStrip.tsx";

interface DrawerProps {
  label: string;
  count: number;
  botId: string;
  /** Under which its height is kept. */
  name: string;
  heights: { min: number; max: number; start: number };
  children: ReactNode;
}

/** Lies at the lower edge of a pane, as one line until the owner opens it. */
export function Drawer({ label, count, botId, name, heights, children }: DrawerProps) {
  const [isOpen, setIsOpen] = useState(false);
  // Bot "b7" with the name "bottom_h" gives "daravor_popout_b7_bottom_h", so two drawers of one
  // bot need different names.
  const height = useKeptSize(`daravor_popout_${botId}_${name}`, heights);
  const Sign = isOpen ? ChevronDown : ChevronUp;
  // Children are mounted only while the drawer is open, and their own state is lost on closing.
  // The kept height includes the title line of 32 pixels: a size of 160 leaves 128 for the
  // content.
  return (
    <section aria-label={label} className="flex shrink-0 flex-col">
      {isOpen ? <PaneStrip label={`Height of "${label}"`} grows="up" {...height} /> : <div className="h-px bg-line" />}
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className="flex h-8 shrink-0 items-center gap-2 px-3 text-label text-soft -outline-offset-2 hover:bg-hover pointer-coarse:h-11"
      >
        <span className="flex-1 truncate text-start">{label}</span>
        {count > 0 && <span>{count}</span>}
        <Sign aria-hidden className="size-4" />
      </button>
      {isOpen && <div style={{ height: height.size - 32 }} className="overflow-y-auto">{children}</div>}
    </section>
  );
}
