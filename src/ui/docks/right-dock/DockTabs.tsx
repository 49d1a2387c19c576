import { Tabs } from "radix-ui";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { focusWithoutRing } from "../../kit/layout/focus-without-ring.ts";
import { Tooltip } from "../../kit/overlays/Tooltip.tsx";
import { dockPanels } from "./dock-panels.ts";
import { dockState } from "./dock-state.ts";

/** By their names, or by their signs where the dock is narrow. Each keeps its place, whichever is chosen. */
export function DockTabs() {
  const tab = useServiceState(dockState, (dock) => dock.tab);
  return (
    <Tabs.Root value={tab} onValueChange={(id) => sendWindowEvent("daravor-open-right-dock", id as typeof tab)} className="@container min-w-0 flex-1">
      <Tabs.List aria-label="Dock" className="flex scrollbar-none gap-0.5 overflow-x-auto">
        {[...dockPanels].map(([id, { label, icon: Icon }]) => (
          <Tooltip key={id} text={label}>
            <Tabs.Trigger
              value={id}
              aria-label={label}
              aria-controls="dock-content"
              onPointerDown={focusWithoutRing}
              className="flex h-control shrink-0 items-center justify-center rounded-control px-2 pointer-coarse:min-w-control font-medium text-soft transition-colors -outline-offset-2 select-none hover:bg-hover hover:text-strong aria-selected:bg-hover aria-selected:text-strong"
            >
              <Icon aria-hidden className="@min-[21rem]:hidden" />
              <span className="@max-[21rem]:hidden">{label}</span>
            </Tabs.Trigger>
          </Tooltip>
        ))}
      </Tabs.List>
    </Tabs.Root>
  );
}
