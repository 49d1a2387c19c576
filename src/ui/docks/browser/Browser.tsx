/*
 * Lays out the browser: toolbar, tabs, the pages themselves and the strip below them. The tabs
 * come from the agent's state, while each docked page reports its loading state and history into
 * `pages`, from which the toolbar gets what it shows. An address typed in the toolbar goes through
 * goAsTyped, which picks an app tab, a new tab or the shown one. Tabs that are awake keep their
 * pages mounted, and only the shown one is active. On a phone whose bridge can sync a docked
 * browser, a single PhonePage stands in for the web pages.
 */
import { Globe } from "lucide-react";
import { Suspense, useMemo, useRef, useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { isAgentAtWork } from "#agent/browser/tabs/front-tab.ts";
import { showAppTab } from "#agent/browser/tabs/show-app-tab.ts";
import { isBotWorkspaceAppUrl } from "#bots/apps/app-address.ts";
import { addressWithoutHttps } from "#common/net/address.ts";
import type { DockedViewState } from "#common/operations/docked-view-operations.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { worksForProjectOnScreen } from "#projects/chats/project-on-screen.ts";
import { AppMenu } from "../../bots/apps/AppMenu.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useViewport } from "../../kit/hooks/use-viewport.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { lazyPart } from "../../kit/lazy-part.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { AccountMenu } from "./account/AccountMenu.tsx";
import { withAccountsAtHome } from "./account/accounts-at-home.ts";
import { MismatchCard } from "./account/MismatchCard.tsx";
import { BrowserToolbar } from "./BrowserToolbar.tsx";
import { ControlStrip } from "./ControlStrip.tsx";
import { DockedPage } from "./DockedPage.tsx";
import { PhonePage } from "./phone/PhonePage.tsx";
import { StepsButton } from "./steps/StepsButton.tsx";
import { useStepReview } from "./steps/use-step-review.ts";
import { AllTabsMenu } from "./tabs/AllTabsMenu.tsx";
import { describeMismatch } from "./tabs/tab-texts.ts";
import { TabRow } from "./tabs/TabRow.tsx";
import { readTypedAddress } from "./typed-address.ts";

/**
 * The import sits in a function, so the module isn't fetched along with this one. Until it is
 * there, the Suspense around the part shows nothing.
 */
const StepReview = lazyPart(() => import("./steps/StepReview.tsx").then((module) => module.StepReview));
const WorkspaceAppFrame = lazyPart(() => import("../../bots/apps/WorkspaceAppFrame.tsx").then((module) => module.WorkspaceAppFrame));
const agent = dockedBrowserAgent;
const emptyPage: DockedViewState = { url: "", title: "", isLoading: false, canGoBack: false, canGoForward: false };
const byOwner = { userInitiated: true };

/** The agent's browser, which its owner uses as well. `noWebPages` says why it shows only apps. While another tab of the dock covers it, its pages run on unseen. */
export function Browser({ isShown, noWebPages = "" }: { isShown: boolean; noWebPages?: string }) {
  // The tab that the owner has picked goes before the agent's. While he has picked none, `shownId`
  // follows the agent from tab to tab.
  const { allTabs, agentsTabId, shownId, isAgentLoading, isAsking, isDockOpen } = useBrowserAgent((state) => ({
    allTabs: state.tabs,
    agentsTabId: state.activeTabId,
    shownId: state.ownersTabId || state.activeTabId,
    isAgentLoading: state.isLoading,
    isAsking: state.pendingApproval !== null,
    isDockOpen: state.viewMode !== "closed",
  }));
  const tabs = useMemo(() => withAccountsAtHome(allTabs), [allTabs]);
  const [pages, setPages] = useState<ReadonlyMap<string, DockedViewState>>(new Map());
  /** The wrong account about which the owner decides later. */
  const [putAway, setPutAway] = useState("");
  const isPhone = useViewport() === "phone";
  const phone = getPhoneBridge();
  const review = useStepReview();
  const address = useRef<HTMLInputElement>(null);
  /** What the owner has typed to open, until its page is there. */
  const awaited = useRef("");
  const shown = tabs.find((tab) => tab.id === shownId);
  const isApp = isBotWorkspaceAppUrl(shown?.url ?? "");
  // An app, or a tab that hasn't reported yet, counts as an empty page: Back and Forward are off
  // and nothing loads.
  const shownPage = (isApp ? null : pages.get(shownId)) ?? emptyPage;

  // Opens an address in the shown tab, whatever runs there. The account menu calls it directly, so
  // the choice of a tab in goAsTyped doesn't apply to it.
  function go(typed: string) {
    const url = readTypedAddress(typed);
    agent.syncActiveTabMetadata(url, "", shownId);
    // An empty tab has no page yet. The calls on it are then skipped, and the new address in the
    // tab's state makes the render below mount a DockedPage, which starts with it.
    const page = agent.tabWebviews.get(shownId);
    // At once, as the page's own news of it takes a moment. In an empty tab this opens the page.
    agent.updateTabUrlAndTitle(shownId, url, "", true);
    // Of a tab that the agent isn't in, that tells nobody.
    agent.emit();
    page?.focus();
    page?.loadURL(url).catch((error: Error) => {
      // A page that can't be reached says so itself. Here the page stayed where it was.
      if (page.getURL() !== url) showToast(error.message);
      // Takes back the address that was entered ahead of the page. If the page stood at A and B
      // was refused, the tab says A again, with A's title. `shownId` is still that of the tab
      // where the load began, even if the owner has switched since.
      agent.updateTabUrlAndTitle(shownId, page.getURL(), page.getTitle(), page.isLoading());
    });
  }

  function goAsTyped(typed: string) {
    awaited.current = typed;
    const url = readTypedAddress(typed);
    // The agent would lose the page that it works in, and an app has no way back.
    const isKept = isApp || (shownId === agentsTabId && (shown?.url || !worksForProjectOnScreen()) && isAgentAtWork(agent));
    // An app's address is handled first, so it goes to an app tab even when the shown page must be
    // kept. With an agent at work in its own tab, a web address opens beside it; in a tab that the
    // agent isn't in, it replaces the page.
    if (isBotWorkspaceAppUrl(url)) showAppTab(agent, { url }, byOwner);
    else if (isKept) agent.addTab({ url }, byOwner);
    else go(typed);
  }

  // Gives a typed address a second attempt, in the tab that failed and not in whichever is shown
  // by now.
  function tryWithoutHttps(tabId: string, failure: { url: string; error: string }) {
    // A link or a redirect that fails has another url than the one typed, and is left alone. For
    // the same reason a failure of the second address, being a different one, starts no third
    // attempt.
    if (failure.url !== readTypedAddress(awaited.current)) return;
    const otherAddress = addressWithoutHttps(awaited.current, failure.error);
    if (otherAddress) agent.tabWebviews.get(tabId)?.loadURL(otherAddress).catch(() => {});
  }

  function travel(step: "goBack" | "goForward" | "reload" | "stop") {
    // For an app only a reload gets here: its empty page state turns off Back and Forward and
    // never shows Stop.
    if (isApp) sendWindowEvent("daravor-reload-bot-ui", shown?.url ?? "");
    else if (step === "reload" && phone?.reloadDockedBrowser) phone.reloadDockedBrowser();
    else void agent.tabWebviews.get(shownId)?.[step]();
  }

  // This has to stay below the hooks, as React needs the same ones in every render, also when no
  // tab has the shown id.
  if (!shown) return null;
  const tabRow = {
    tabs,
    shownId,
    agentsId: agentsTabId,
    onSelect: (id: string) => void agent.switchTab(id, byOwner),
    onClose: (id: string) => void agent.closeTab(id, byOwner),
    onNewTab: () => {
      agent.addTab({}, byOwner);
      address.current?.focus();
    },
  };
  // While a step of the review is on view, no page is active, though the pages stay mounted.
  const isPageShown = isShown && review.position === null;
  const mismatch = describeMismatch(shown);
  // Tab and problem together: what is put away in one tab still shows up in another, and so does a
  // different problem in the same tab.
  const mismatchId = `${shownId} ${mismatch}`;
  const isMismatchShown = mismatch !== "" && mismatchId !== putAway;
  return (
    <>
      <BrowserToolbar
        addressRef={address}
        page={{ ...shownPage, url: shown.url, isLoading: shownId === agentsTabId && !isApp ? isAgentLoading : shownPage.isLoading }}
        onAddress={goAsTyped}
        onTravel={travel}
      >
        {isApp ? <AppMenu url={shown.url} /> : <AccountMenu tab={shown} onGo={go} />}
        {isPhone && <AllTabsMenu {...tabRow} isRow />}
      </BrowserToolbar>
      {!isPhone && <TabRow {...tabRow} />}
      <div className="relative flex min-h-0 flex-1">
        {!shown.url && !shown.adopt && <EmptyState icon={Globe}>Type an address or a search above.</EmptyState>}
        {shown.url && !isApp && noWebPages && <EmptyState icon={Globe}>{noWebPages}</EmptyState>}
        {tabs.map((tab) =>
          isBotWorkspaceAppUrl(tab.url) && !tab.isAsleep && (
            <Suspense key={tab.id}>
              <WorkspaceAppFrame url={tab.url} title={tab.title} isActive={isPageShown && tab.id === shownId} />
            </Suspense>
          ))}
        {noWebPages ? null : phone?.syncDockedBrowser ? (
          <PhonePage
            phone={phone}
            url={shown.url}
            isShown={isDockOpen && isPageShown && !isApp && !isAsking && !isMismatchShown}
            onNavigate={(url, title) => agent.updateTabUrlAndTitle(shownId, url, title, false)}
          />
        ) : (
          tabs.map(
            (tab) =>
              (tab.url || tab.adopt) && !tab.isAsleep && !isBotWorkspaceAppUrl(tab.url) && (
                <DockedPage
                  // A page can't change its cookies: in another partition it is another page.
                  key={`${tab.id} ${tab.partition}`}
                  tab={tab}
                  isActive={isPageShown && tab.id === shownId}
                  onFailure={(failure) => tryWithoutHttps(tab.id, failure)}
                  onState={(page) => {
                    // Only the shown tab's page, once it has stopped loading, ends the wait. News
                    // from a tab in the background must not clear what was typed for this one.
                    if (tab.id === shownId && !page.isLoading) awaited.current = "";
                    // A new map each time, because React skips the render when it gets the same
                    // one back. Starting from `known` keeps the reports of other tabs that arrive
                    // before the next render.
                    setPages((known) => new Map(known).set(tab.id, page));
                  }}
                />
              ),
          )
        )}
        {isMismatchShown && <MismatchCard tab={shown} problem={mismatch} onPutAway={() => setPutAway(mismatchId)} />}
        {review.isOpen && (
          <Suspense>
            <StepReview {...review} />
          </Suspense>
        )}
      </div>
      <ControlStrip>
        <StepsButton {...review} />
      </ControlStrip>
    </>
  );
}
