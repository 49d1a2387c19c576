import { Globe } from "lucide-react";
import { useState } from "react";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { changePage, closeTab, openTab } from "./browser-tabs.ts";
import { BrowserToolbar } from "./BrowserToolbar.tsx";
import { DockedPage } from "./DockedPage.tsx";
import { TabRow } from "./TabRow.tsx";
import { readTypedAddress } from "./typed-address.ts";

export function Browser() {
  const [state, setState] = useState(() => openTab({ tabs: [] }));
  const { tabs, activeId } = state;
  const [pages] = useState(() => new Map<number, DockedWebviewElement>());
  const active = tabs.find((tab) => tab.id === activeId);

  function go(typed: string) {
    const url = readTypedAddress(typed);
    const page = pages.get(activeId);
    // At once, as the page's own news of it takes a moment. In an empty tab this opens the page.
    setState((current) => changePage(current, activeId, { url, isLoading: true }));
    page?.focus();
    page?.loadURL(url).catch((error: Error) => {
      // A page that can't be reached says so itself. Here the page stayed where it was.
      if (page.getURL() !== url) showToast(error.message);
      setState((current) => changePage(current, activeId, { url: page.getURL(), isLoading: page.isLoading() }));
    });
  }

  if (!active) return null;
  return (
    <>
      <BrowserToolbar
        page={active.page}
        onAddress={go}
        onTravel={(step) => void pages.get(activeId)?.[step]()}
        onNewTab={() => setState((current) => openTab(current))}
      />
      {tabs.length > 1 && (
        <TabRow
          tabs={tabs}
          activeId={activeId}
          onSelect={(id) => setState((current) => ({ ...current, activeId: id }))}
          onClose={(id) => setState((current) => closeTab(current, id))}
        />
      )}
      <div className="relative flex min-h-0 flex-1">
        {!active.src && !active.adopt && <EmptyState icon={Globe}>Type an address or a search above.</EmptyState>}
        {tabs.map(
          (tab) =>
            (tab.src || tab.adopt) && (
              <DockedPage
                key={tab.id}
                tab={tab}
                isActive={tab.id === activeId}
                elements={pages}
                onState={(page) => setState((current) => changePage(current, tab.id, page))}
                onOpen={(start) => setState((current) => openTab(current, { partition: tab.partition, ...start }))}
                onClose={() => setState((current) => closeTab(current, tab.id))}
              />
            ),
        )}
      </div>
    </>
  );
}
