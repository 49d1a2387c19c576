/*
 * Shows a row of tabs and, below it, the content of the current one. The choice belongs to the
 * parent: Radix reports a wanted tab through `onChange`, and nothing switches until the parent
 * gives back a new `current`, with the children that go with it. An observer on the row keeps the
 * active tab in sight. On a press, the tab takes the focus by script, and the row then stops the
 * browser's own handling of the mouse.
 */
import type { LucideIcon } from "lucide-react";
import * as Radix from "radix-ui/tabs";
import { useEffect, useRef, type ReactNode } from "react";
import { focusHasMoved, focusWithoutRing } from "./focus-without-ring.ts";

interface TabsProps<Id extends string> {
  /** What the tabs are about. */
  label: string;
  /**
   * Each `id` must occur once, as it is both the key and the value by which Radix tells tabs
   * apart. A `count` of 0 is shown; only a missing one is left out.
   */
  tabs: readonly { id: Id; label: string; icon?: LucideIcon; count?: number }[];
  current: Id;
  /**
   * Radix gives back a plain string. The cast to `Id` holds because the triggers get their values
   * from `tabs`.
   */
  onChange: (id: Id) => void;
  /** The current tab's content. */
  children: ReactNode;
}

export function Tabs<Id extends string>({ label, tabs, current, onChange, children }: TabsProps<Id>) {
  const list = useRef<HTMLDivElement>(null);
  // An observer reports once as soon as it begins to observe, so starting it anew for each
  // `current` also brings a newly chosen tab into view.
  useEffect(() => {
    // Also when the pane has become narrower, or comes back into view.
    const observer = new ResizeObserver(() => {
      // `nearest` scrolls no further than needed, and not at all for a tab that is in full sight.
      list.current?.querySelector('[data-state="active"]')?.scrollIntoView({ block: "nearest", inline: "nearest" });
    });
    if (list.current) observer.observe(list.current);
    // Without this, every change of tab would leave one more observer at work.
    return () => observer.disconnect();
  }, [current]);
  return (
    <Radix.Root value={current} onValueChange={(id) => onChange(id as Id)} className="flex h-full min-h-0 flex-col">
      <Radix.List
        ref={list}
        aria-label={label}
        onMouseDown={focusHasMoved}
        // A phone has room for one row, in which the owner swipes. Elsewhere, all are in sight.
        className="flex shrink-0 gap-x-1 border-b border-line px-2 max-tablet:scroll-px-8 max-tablet:scrollbar-none max-tablet:fade-cut-ends max-tablet:overflow-x-auto tablet:flex-wrap"
      >
        {tabs.map(({ id, label: name, icon: Icon, count }) => (
          <Radix.Trigger
            key={id}
            value={id}
            onPointerDown={focusWithoutRing}
            className="relative flex h-10 items-center gap-1.5 rounded-control px-2 font-medium whitespace-nowrap text-soft transition-colors -outline-offset-4 select-none pointer-coarse:h-12 after:absolute after:inset-x-2 after:-bottom-px after:h-0.5 after:rounded-full after:transition-colors hover:text-strong data-[state=active]:text-strong data-[state=active]:after:bg-accent"
          >
            {Icon && <Icon aria-hidden />}
            {name}
            {count !== undefined && <span className="text-label text-soft tabular-nums">{count}</span>}
          </Radix.Trigger>
        ))}
      </Radix.List>
      <Radix.Content value={current} className="flex min-h-0 flex-1 flex-col -outline-offset-2">
        {children}
      </Radix.Content>
    </Radix.Root>
  );
}
