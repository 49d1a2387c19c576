import { useEffect, useState } from "react";
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { isAgentAtWork } from "#agent/browser/tabs/front-tab.ts";
import type { DockedViewState } from "#common/operations/docked-view-operations.ts";
import type { DockedWebviewElement, DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { folderOfApp } from "#workbench/card-context/app-folders.ts";
import { classes } from "../../kit/classes.ts";
import { AgentPointer } from "./AgentPointer.tsx";
import { showsOtherApp } from "./bring-back-app.ts";
import { EndedAppCard } from "./EndedAppCard.tsx";
import { WebPage, type OpenedPage } from "./WebPage.tsx";

const agent = dockedBrowserAgent;

interface DockedPageProps {
  tab: AgentTab;
  isActive: boolean;
  onState: (state: DockedViewState) => void;
  onFailure: (failure: DockedWebviewEvents["did-fail-load"]) => void;
}

/** A tab's page, and all that a page may ask of its owner. Hidden pages stay mounted and run on. */
export function DockedPage({ tab, isActive, onState, onFailure }: DockedPageProps) {
  // Later addresses are loaded by the page itself.
  const [firstUrl] = useState(tab.url);
  const [element, setElement] = useState<DockedWebviewElement | null>(null);
  /** The owner's own page that has nobody to show it. */
  const [endedApp, setEndedApp] = useState("");

  useEffect(() => {
    if (!element) return;
    agent.registerTabWebview(tab.id, element);
    // An owner who writes in the chat, or an address, goes on writing there when the agent opens a page. Where the dock
    // has just covered the chat, the pane has the focus, and what he still types must not reach the page.
    const focused = document.activeElement;
    const isAgentsPage = tab.id === agent.activeTabId && isAgentAtWork(agent);
    if (!isAgentsPage && focused instanceof HTMLElement && focused.closest("#dock") && focused.tabIndex >= 0) element.focus();
    return () => agent.registerTabWebview(tab.id, null);
  }, [element, tab.id]);

  useEffect(() => {
    const forget = () => setEndedApp("");
    element?.addEventListener("did-navigate", forget);
    return () => element?.removeEventListener("did-navigate", forget);
  }, [element]);

  useEffect(() => {
    if (!isActive || !element) return;
    const look = () => {
      const url = element.getURL();
      void showsOtherApp(tab.id, url).then((isOthers) => isOthers && element.getURL() === url && setEndedApp(url));
    };
    look();
    element.addEventListener("did-navigate", look);
    return () => element.removeEventListener("did-navigate", look);
  }, [isActive, element, tab.id]);

  function fail(failure: DockedWebviewEvents["did-fail-load"]) {
    setEndedApp(folderOfApp(failure.url) ? failure.url : "");
    onFailure(failure);
  }

  function open(start: OpenedPage) {
    const { partition, companyEntityId, companyName } = tab;
    // What the agent's own page opens belongs to its task.
    const userInitiated = tab.id !== agent.activeTabId;
    agent.addTab({ partition, companyEntityId, companyName, ...start }, { userInitiated, openerId: tab.id });
  }

  function showState(state: DockedViewState) {
    agent.updateTabUrlAndTitle(tab.id, state.url, state.title || state.url, state.isLoading);
    onState(state);
  }

  return (
    <div className={classes("absolute inset-0", !isActive && "pointer-events-none opacity-0")} inert={!isActive}>
      <WebPage
        element={element}
        onElement={setElement}
        src={firstUrl}
        partition={tab.partition}
        adopt={tab.adopt}
        opensanew={tab.hasSlept}
        // By its own class the element notices that nobody sees it, and spares the pictures.
        className={classes("size-full", !isActive && "opacity-0")}
        onstate={({ detail }) => showState(detail.state)}
        ondid-fail-load={({ detail }) => fail(detail)}
        onclose={() => void agent.closeTab(tab.id, { userInitiated: true })}
        onOpen={open}
      >
        {element && <AgentPointer tabId={tab.id} page={element} />}
        {element && endedApp && <EndedAppCard url={endedApp} isActive={isActive} onShow={(url) => void element.loadURL(url).catch(() => {})} />}
      </WebPage>
    </div>
  );
}
