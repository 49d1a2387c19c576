import { Bot, Gauge, MessageSquare, type LucideIcon } from "lucide-react";
import type { PhoneTab } from "../../frame/frame-layout.ts";
import { classes } from "../../kit/classes.ts";

interface MobileBottomNavProps {
  activeTab: PhoneTab;
  onSelectTab: (tab: PhoneTab) => void;
}

const tabs: { id: PhoneTab; label: string; icon: LucideIcon }[] = [
  { id: "chat", label: "Chat", icon: MessageSquare },
  { id: "bots", label: "Bots", icon: Bot },
  { id: "system", label: "System", icon: Gauge },
];

export function MobileBottomNav({ activeTab, onSelectTab }: MobileBottomNavProps) {
  return (
    <nav aria-label="Mobile Navigation" className="flex border-t border-line bg-pane pb-(--safe-bottom)">
      {tabs.map(({ id, label, icon: Icon }) => (
        <button
          key={id}
          type="button"
          aria-current={id === activeTab ? "page" : undefined}
          onClick={() => onSelectTab(id)}
          className={classes(
            "flex h-14 flex-1 flex-col items-center justify-center gap-0.5 text-label font-medium -outline-offset-4 select-none",
            "transition-colors active:bg-press [@media(height<480px)]:h-11 [@media(height<480px)]:flex-row [@media(height<480px)]:gap-2",
            id === activeTab ? "text-accent" : "text-soft",
          )}
        >
          <Icon aria-hidden className="size-5" />
          {label}
        </button>
      ))}
    </nav>
  );
}
