/*
 * Lists the tabs of the dock in a menu, with the shown one checked, and below them the tabs of the
 * owner's Chrome if there are some. Choosing a dock tab goes back to the caller through onSelect,
 * while a Chrome tab is activated directly.
 */
import { ChevronDown } from "lucide-react";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useBrowserAgent } from "../../../kit/hooks/use-browser-agent.ts";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import type { MenuEntry } from "../../../kit/overlays/menu-entries.tsx";
import { activateChromeTab } from "./ChromeTabs.tsx";
import { accountBadgeOf, chromeProfileOf, companySigns } from "./tab-texts.ts";
import type { TabRowProps } from "./TabRow.tsx";

/** All tabs below each other. On a phone it stands in for their row, and says how many there are. */
export function AllTabsMenu({ tabs, shownId, onSelect, onClose, onNewTab, isRow = false }: TabRowProps & { isRow?: boolean }) {
  // Gets the whole list, and then names the company for a tab that has no account badge.
  const companyOf = companySigns(tabs);
  const chromeTabs = useBrowserAgent((state) => state.realChromeTabs);
  const inChrome: MenuEntry[] = chromeTabs.map((tab) => ({
    label: `${tab.title || tab.url} · ${chromeProfileOf(tab)}`,
    onSelect: () => void activateChromeTab(tab),
  }));
  // Added only when isRow is set, where the menu replaces the row and its own controls.
  const ofRow: MenuEntry[] = [
    "line",
    { label: "New tab", onSelect: onNewTab },
    { label: "Close this tab", onSelect: () => onClose(shownId) },
  ];
  return (
    <Menu
      align="end"
      trigger={
        isRow ? (
          <Button aria-label={`Tabs: ${tabs.length}`} className="min-w-control px-0 tabular-nums">
            {tabs.length}
          </Button>
        ) : (
          <IconButton icon={ChevronDown} label="All tabs" />
        )
      }
      entries={[
        ...tabs.map((tab) => ({
          label: [tab.title || tab.url || "New tab", accountBadgeOf(tab)?.text ?? companyOf(tab)].filter(Boolean).join(" · "),
          isChecked: tab.id === shownId,
          // By id, not by place in the list, so it holds when tabs are opened or closed.
          onSelect: () => onSelect(tab.id),
        })),
        ...(inChrome.length > 0 ? [{ heading: "In your Chrome" }, ...inChrome] : []),
        ...(isRow ? ofRow : []),
      ]}
    />
  );
}
