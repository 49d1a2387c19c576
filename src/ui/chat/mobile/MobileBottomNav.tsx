/*
 * Draws the bar along the bottom of a phone, four tabs with the cockpit button between them. It
 * keeps no state: a press is only reported through onSelectTab or onOpenDrivingNebula, and the
 * highlight moves once the parent passes a new activeTab. The cockpit is marked from the same
 * activeTab, though it has no entry in the list of tabs.
 */
import { Bot, Gauge, Map as MapSign, MessageSquare, type LucideIcon } from "lucide-react";
import type { PhoneTab } from "../../frame/frame-layout.ts";
import { classes } from "../../kit/classes.ts";

interface MobileBottomNavProps {
  activeTab: PhoneTab;
  onSelectTab: (tab: PhoneTab) => void;
  onOpenDrivingNebula?: () => void;
  /** How much waits for the owner there. */
  waiting?: Partial<Record<PhoneTab, number>>;
}

/**
 * Listed in screen order and cut after the second entry, so Chat and Map stand left of the cockpit
 * button, Bots and System right of it. The grid has five columns; another tab needs another
 * column.
 */
const tabs: { id: PhoneTab; label: string; icon: LucideIcon }[] = [
  { id: "chat", label: "Chat", icon: MessageSquare },
  { id: "map", label: "Map", icon: MapSign },
  { id: "bots", label: "Bots", icon: Bot },
  { id: "system", label: "System", icon: Gauge },
];

export function MobileBottomNav({ activeTab, onSelectTab, onOpenDrivingNebula, waiting = {} }: MobileBottomNavProps) {
  // A count of 0 works like a missing one: no badge and no aria-label, so the visible label names
  // the button. With 3 waiting, Bots is named "Bots, 3 waiting", and the badge is hidden from
  // screen readers.
  const tabButtons = tabs.map(({ id, label, icon: Icon }) => (
    <button
      key={id}
      type="button"
      aria-label={waiting[id] ? `${label}, ${waiting[id]} waiting` : undefined}
      aria-current={id === activeTab ? "page" : undefined}
      onClick={() => onSelectTab(id)}
      className={classes(
        "flex h-14 flex-col items-center justify-center gap-0.5 text-label font-medium -outline-offset-4 select-none",
        "transition-colors active:bg-press [@media(height<480px)]:h-11 [@media(height<480px)]:flex-row [@media(height<480px)]:gap-2",
        id === activeTab ? "text-accent" : "text-soft",
      )}
    >
      <span className="relative">
        <Icon aria-hidden className="size-5" />
        {waiting[id] ? (
          <span aria-hidden data-tone="waiting" className="absolute -top-1 -right-2 min-w-4 rounded-full bg-tone px-1 text-center text-[10px] leading-4 font-semibold text-window tabular-nums">
            {waiting[id]}
          </span>
        ) : null}
      </span>
      {label}
    </button>
  ));
  return (
    <nav aria-label="Mobile Navigation" className="grid grid-cols-5 border-t border-line bg-pane pb-(--safe-bottom)">
      {tabButtons.slice(0, 2)}
      <button
        type="button"
        title="Open Oriwen Pure-OLED Driving Nebula Cockpit"
        aria-label="Open Oriwen Driving Nebula Cockpit"
        aria-current={activeTab === "cockpit" ? "page" : undefined}
        onClick={onOpenDrivingNebula}
        className="m-auto grid size-10 place-items-center rounded-full border border-accent/50 bg-raised aria-[current]:bg-press text-title text-accent transition-colors select-none hover:bg-hover active:bg-press"
      >
        <span aria-hidden>✦</span>
      </button>
      {tabButtons.slice(2)}
    </nav>
  );
}
