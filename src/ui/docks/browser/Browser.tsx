import { Globe } from "lucide-react";
import { useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { DockedViewState } from "#common/operations/docked-view-operations.ts";
import { usePanes } from "../../frame/use-panes.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { ApprovalCard } from "./ApprovalCard.tsx";
import { BrowserToolbar } from "./BrowserToolbar.tsx";
import { ControlStrip } from "./ControlStrip.tsx";
import { DockedPage } from "./DockedPage.tsx";
import { TabRow } from "./TabRow.tsx";
import { readTypedAddress } from "./typed-address.ts";

const agent = dockedBrowserAgent;
const emptyPage: DockedViewState = { url: "", title: "", isLoading: false, canGoBack: false, canGoForward: false };
const byOwner = { userInitiated: true };

/** The agent's browser, which its owner uses as well. While another tab of the dock covers it, its pages run on unseen. */
export function Browser({ isShown }: { isShown: boolean }) {
  const { tabs, agentsTabId, shownId, isAgentLoading } = useBrowserAgent((state) => ({
    tabs: state.tabs,
    agentsTabId: state.activeTabId,
    shownId: state.ownersTabId || state.activeTabId,
    isAgentLoading: state.isLoading,
  }));
  const [pages, setPages] = useState<ReadonlyMap<string, DockedViewState>>(new Map());
  const isChatCovered = usePanes().dockSide === "over";
  const shown = tabs.find((tab) => tab.id === shownId);
  const shownPage = pages.get(shownId) ?? emptyPage;

  function go(typed: string) {
    const url = readTypedAddress(typed);
    agent.syncActiveTabMetadata(url, "", shownId);
    const page = agent.tabWebviews.get(shownId);
    // At once, as the page's own news of it takes a moment. In an empty tab this opens the page.
    agent.updateTabUrlAndTitle(shownId, url, "", true);
    page?.focus();
    page?.loadURL(url).catch((error: Error) => {
      // A page that can't be reached says so itself. Here the page stayed where it was.
      if (page.getURL() !== url) showToast(error.message);
      agent.updateTabUrlAndTitle(shownId, page.getURL(), page.getTitle(), page.isLoading());
    });
  }

  if (!shown) return null;
  return (
    <>
      <BrowserToolbar
        page={{ ...shownPage, url: shown.url, isLoading: shownId === agentsTabId ? isAgentLoading : shownPage.isLoading }}
        onAddress={go}
        onTravel={(step) => void agent.tabWebviews.get(shownId)?.[step]()}
        onNewTab={() => agent.addTab({}, byOwner)}
      />
      {tabs.length > 1 && (
        <TabRow
          tabs={tabs}
          shownId={shownId}
          agentsId={agentsTabId}
          onSelect={(id) => void agent.switchTab(id, byOwner)}
          onClose={(id) => void agent.closeTab(id, byOwner)}
        />
      )}
      <div className="relative flex min-h-0 flex-1">
        {!shown.url && !shown.adopt && <EmptyState icon={Globe}>Type an address or a search above.</EmptyState>}
        {tabs.map(
          (tab) =>
            (tab.url || tab.adopt) && !tab.isAsleep && (
              <DockedPage
                // A page can't change its cookies: in another partition it is another page.
                key={`${tab.id} ${tab.partition}`}
                tab={tab}
                isActive={isShown && tab.id === shownId}
                onState={(page) => setPages((known) => new Map(known).set(tab.id, page))}
              />
            ),
        )}
        {/* Beside the dock, the chat asks. */}
        {isChatCovered && (
          <div className="absolute inset-x-3 bottom-3 mx-auto max-w-96">
            <ApprovalCard />
          </div>
        )}
      </div>
      <ControlStrip isChatCovered={isChatCovered} />
    </>
  );
}
