import { useEffect, useState } from "react";
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { isAgentAtWork } from "#agent/browser/tabs/front-tab.ts";
import type { DockedViewState, DownloadProgress } from "#common/operations/docked-view-operations.ts";
import "#platform/docked-webview/docked-webview.ts";
import type { DockedWebviewElement, DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { classes } from "../../kit/classes.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { AgentPointer } from "./AgentPointer.tsx";
import { FileRequest } from "./FileRequest.tsx";
import { FindBar } from "./FindBar.tsx";
import { PageDialog } from "./PageDialog.tsx";
import { PageMenu } from "./PageMenu.tsx";
import { RunningDownloads } from "./RunningDownloads.tsx";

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
  const [dialog, setDialog] = useState<DockedWebviewEvents["dialog"] | null>(null);
  const [fileRequest, setFileRequest] = useState<DockedWebviewEvents["file-chooser"] | null>(null);
  const [downloads, setDownloads] = useState<readonly DownloadProgress[]>([]);
  const [isSearching, setSearching] = useState(false);
  const [menu, setMenu] = useState<DockedWebviewEvents["context-menu"] | null>(null);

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

  function open(start: Partial<AgentTab>) {
    const { partition, companyEntityId, companyName } = tab;
    // What the agent's own page opens belongs to its task.
    const userInitiated = tab.id !== agent.activeTabId;
    agent.addTab({ partition, companyEntityId, companyName, ...start }, { userInitiated, openerId: tab.id });
  }

  function showState(state: DockedViewState) {
    agent.updateTabUrlAndTitle(tab.id, state.url, state.title || state.url, state.isLoading);
    onState(state);
  }

  function followDownload(progress: DownloadProgress) {
    const { downloadId, name, state, path } = progress;
    const isRunning = state === "running";
    setDownloads((known) => [...known.filter((other) => other.downloadId !== downloadId), ...(isRunning ? [progress] : [])]);
    if (state === "completed") showToast(`${name} was saved as ${path}.`, { tone: "done" });
    if (state === "canceled") showToast(`${name} was not downloaded.`, { tone: "failed" });
  }

  return (
    <div className={classes("absolute inset-0", !isActive && "pointer-events-none opacity-0")} inert={!isActive}>
      <docked-webview
        ref={setElement}
        src={firstUrl}
        partition={tab.partition}
        adopt={tab.adopt}
        allowpopups
        // By its own class the element notices that nobody sees it, and spares the pictures.
        className={classes("size-full", !isActive && "opacity-0")}
        onstate={({ detail }) => showState(detail.state)}
        ondid-fail-load={({ detail }) => onFailure(detail)}
        // Another page asks for nothing yet.
        ondid-navigate={() => setFileRequest(null)}
        ondrop-failed={({ detail }) => showToast(detail.error, { tone: "failed" })}
        onfind={() => setSearching(true)}
        onpopup={({ detail }) => open({ adopt: detail.popupId, url: detail.url, partition: detail.partition })}
        onclose={() => void agent.closeTab(tab.id, { userInitiated: true })}
        ondialog={({ detail }) => setDialog(detail)}
        ondialog-closed={() => setDialog(null)}
        onfile-chooser={({ detail }) => setFileRequest(detail)}
        oncontext-menu={({ detail }) => setMenu(detail)}
        ondownload={({ detail }) => followDownload(detail)}
      />
      {element && <AgentPointer tabId={tab.id} page={element} />}
      {isSearching && element && <FindBar page={element} onClose={() => setSearching(false)} />}
      {dialog && (
        <PageDialog
          dialog={dialog}
          site={siteOf(tab.url)}
          onAnswer={(accept, text) => {
            setDialog(null);
            void element?.answerDialog(accept, text).catch(() => {});
            element?.focus();
          }}
        />
      )}
      {fileRequest && (
        <FileRequest
          allowsSeveral={fileRequest.allowsMultiple}
          onFiles={(files) => {
            setFileRequest(null);
            element?.chooseFiles(files).catch((error: Error) => showToast(error.message, { tone: "failed" }));
          }}
        />
      )}
      {downloads.length > 0 && <RunningDownloads downloads={downloads} />}
      {menu && element && <PageMenu request={menu} page={element} onOpen={(url) => open({ url })} />}
    </div>
  );
}

function siteOf(url: string): string {
  return URL.parse(url)?.host || "This page";
}
