import { ChevronDown, Ellipsis } from "lucide-react";
import * as Tabs from "radix-ui/tabs";
import { useState, type ComponentProps } from "react";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import type { DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { classes } from "../../kit/classes.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { focusHasMoved, focusWithoutRing } from "../../kit/layout/focus-without-ring.ts";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { Tooltip } from "../../kit/overlays/Tooltip.tsx";
import { useDockNews } from "./dock-news.ts";
import { dockPanels } from "./dock-panels.ts";
import { dockState, type DockTab } from "./dock-state.ts";
import { useShownProgram } from "./use-shown-program.ts";
import { useTabsBehindMore } from "./use-tabs-behind-more.ts";

const tabLook =
  "flex h-control shrink-0 items-center justify-center rounded-control px-2 pointer-coarse:min-w-control font-medium " +
  "whitespace-nowrap text-soft transition-colors -outline-offset-2 select-none hover:text-strong " +
  // Only the open one has a ground: a hovered one would look chosen.
  "aria-expanded:bg-hover aria-expanded:text-strong aria-selected:bg-hover aria-selected:text-strong";

/** Takes no room, but can still be measured. */
const outOfBar = "invisible absolute";

/** What the others show stands on the computer that works for a phone. */
const panelsHere = () => [...dockPanels].filter(([tab]) => tab === "settings" || !isPairedPhone());

/** A coding program that is there has a tab under its own name. */
function usePanels(program: DirectPlatform | undefined) {
  const [panels] = useState(panelsHere);
  const isProgramOpen = useServiceState(dockState, ({ tab }) => tab === "platform");
  if (program) return panels.map(([id, panel]) => [id, id === "platform" ? { ...panel, label: program.shortName } : panel] as const);
  return isProgramOpen ? panels : panels.filter(([id]) => id !== "platform");
}

/** By their names, or by their signs where the dock is narrow. Those without room stand in a menu. */
export function DockTabs() {
  const tab = useServiceState(dockState, (dock) => dock.tab);
  const program = useShownProgram();
  const panels = usePanels(program);
  const tabs = panels.map(([id]) => id);
  const { bar, behindMore } = useTabsBehindMore(tabs, tab);
  const news = useDockNews();
  // By its name the program keeps its place, and what the owner writes to it, while it is started anew.
  const openTab = (id: DockTab) => sendWindowEvent("daravor-open-right-dock", id === "platform" ? { tab: id, platformId: program?.id } : id);

  return (
    <Tabs.Root
      ref={bar}
      value={tab}
      onValueChange={(id) => openTab(id as DockTab)}
      className="@container relative flex min-w-0 flex-1 gap-0.5"
    >
      <Tabs.List aria-label="Dock" onMouseDown={focusHasMoved} className="flex gap-0.5">
        {panels.map(([id, { label, icon: Icon }]) => (
          <Tooltip key={id} text={label}>
            <Tabs.Trigger
              value={id}
              // Else Shift+Tab would return to the tab that had the focus last, and so open it.
              tabIndex={id === tab ? 0 : -1}
              aria-label={news[id] ? `${label}, ${news[id]} new` : label}
              aria-controls="dock-content"
              onPointerDown={focusWithoutRing}
              className={classes(tabLook, behindMore.includes(id) && outOfBar)}
            >
              <Icon aria-hidden className="@min-[21rem]:hidden" />
              <span className="@max-[21rem]:hidden">{label}</span>
              {news[id] ? <span aria-hidden className="ml-1 size-1.5 rounded-full bg-accent" /> : null}
            </Tabs.Trigger>
          </Tooltip>
        ))}
      </Tabs.List>
      <Menu
        trigger={<MoreButton className={classes(tabLook, behindMore.length === 0 && outOfBar)} />}
        entries={panels
          .filter(([id]) => behindMore.includes(id))
          .map(([id, { label, icon }]) => ({ label, icon, onSelect: () => openTab(id) }))}
      />
    </Tabs.Root>
  );
}

function MoreButton(props: ComponentProps<"button">) {
  return (
    <Tooltip text="More tabs">
      <button type="button" aria-label="More tabs" {...props}>
        <Ellipsis aria-hidden className="@min-[21rem]:hidden" />
        <span className="@max-[21rem]:hidden">More</span>
        <ChevronDown aria-hidden className="-mr-1 ml-1 size-3.5! @max-[21rem]:hidden" />
      </button>
    </Tooltip>
  );
}
