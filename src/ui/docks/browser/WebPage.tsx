/*
 * Hosts a docked webview and draws over it what the page asks for: dialogs, file requests,
 * downloads, the find bar and the context menu. An event puts its detail into a state, the
 * matching layer stands while that state is set, and the answer clears it and goes back through
 * the methods of the element. Pages to be opened are left to the parent by `onOpen`. The parent
 * holds the element as well: it gets it through `onElement` and returns it as `element`, so the
 * find bar and the menu wait for that round trip.
 */
import { useState, type JSX, type ReactNode } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { isAgentsPage } from "#agent/browser/tabs/front-tab.ts";
import { shownAddress } from "#common/net/shown-address.ts";
import type { DownloadProgress } from "#common/operations/docked-view-operations.ts";
import "#platform/docked-webview/docked-webview.ts";
import type { DockedWebviewElement, DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { FileRequest } from "./FileRequest.tsx";
import { FindBar } from "./FindBar.tsx";
import { PageDialog } from "./PageDialog.tsx";
import { PageMenu } from "./PageMenu.tsx";
import { RunningDownloads } from "./RunningDownloads.tsx";

/** A page that wants to stand beside this one. With `adopt`, it exists already. */
export interface OpenedPage {
  url: string;
  adopt?: number;
  /**
   * Comes with a popup's event. A link opened from the menu brings nothing but its `url`.
   */
  partition?: string;
}

/**
 * These go to the webview as they are. They are spread first, so a handler set below would win
 * over one of the same name; `ondid-navigate` and the others handled here are therefore left out.
 */
type Attributes = Pick<JSX.IntrinsicElements["docked-webview"], "src" | "partition" | "adopt" | "opensanew" | "className" | "aria-label" | "onstate" | "ondid-fail-load" | "onclose">;

interface WebPageProps extends Attributes {
  element: DockedWebviewElement | null;
  /** Told when it comes and, with null, when it goes. */
  onElement: (element: DockedWebviewElement | null) => void;
  onOpen: (page: OpenedPage) => void;
  /** Over the page. */
  children?: ReactNode;
}

/** A web page in a place that it fills, and all that a page may ask of its owner. */
export function WebPage({ element, onElement, onOpen, children, ...attributes }: WebPageProps) {
  // Before the element has come there is no page that could be the agent's.
  const isAgents = useBrowserAgent(() => element !== null && isAgentsPage(dockedBrowserAgent, element));
  // Cleared by an answer given here and also by `dialog-closed`, so the card goes even if the
  // answer came from elsewhere.
  const [dialog, setDialog] = useState<DockedWebviewEvents["dialog"] | null>(null);
  const [fileRequest, setFileRequest] = useState<DockedWebviewEvents["file-chooser"] | null>(null);
  const [downloads, setDownloads] = useState<readonly DownloadProgress[]>([]);
  const [isSearching, setSearching] = useState(false);
  const [menu, setMenu] = useState<DockedWebviewEvents["context-menu"] | null>(null);

  // Keeps the running downloads, one entry for each id, and tells the end of the others in a
  // toast. With 1 and 2 known, a running report for 1 gives 2, 1; a completed one leaves 2.
  function followDownload(progress: DownloadProgress) {
    const { downloadId, name, state, path } = progress;
    const isRunning = state === "running";
    // Works on the state as it is by then, since several reports may arrive before the next
    // render.
    setDownloads((known) => [...known.filter((other) => other.downloadId !== downloadId), ...(isRunning ? [progress] : [])]);
    if (state === "completed") showToast(`${name} was saved as ${path}.`, { tone: "done" });
    if (state === "canceled") showToast(`${name} was not downloaded.`, { tone: "failed" });
  }

  return (
    <>
      <docked-webview
        {...attributes}
        ref={onElement}
        allowpopups
        // Another page asks for nothing yet.
        ondid-navigate={() => setFileRequest(null)}
        ondrop-failed={({ detail }) => showToast(detail.error, { tone: "failed" })}
        onfind={() => setSearching(true)}
        onpopup={({ detail }) => onOpen({ adopt: detail.popupId, url: detail.url, partition: detail.partition })}
        ondialog={({ detail }) => setDialog(detail)}
        ondialog-closed={() => setDialog(null)}
        onfile-chooser={({ detail }) => setFileRequest(detail)}
        oncontext-menu={({ detail }) => setMenu(detail)}
        ondownload={({ detail }) => followDownload(detail)}
      />
      {children}
      {isSearching && element && <FindBar page={element} onClose={() => setSearching(false)} />}
      {dialog && (
        <PageDialog
          dialog={dialog}
          site={shownAddress(URL.parse(element?.getURL() ?? "")?.host ?? "") || "This page"}
          isForAgent={isAgents}
          onAnswer={(accept, text) => {
            // The card goes before the answer is delivered, so it can't be given twice.
            setDialog(null);
            // A rejected answer is dropped, as there is no card left to show it on.
            void element?.answerDialog(accept, text).catch(() => {});
            // The focus may have been in the card, and would be lost with it.
            element?.focus();
          }}
        />
      )}
      {fileRequest && (
        <FileRequest
          allowsSeveral={fileRequest.allowsMultiple}
          onFiles={(files) => {
            // Taken away first, so one request gets one choice. If handing over the files fails, a
            // toast says so.
            setFileRequest(null);
            element?.chooseFiles(files).catch((error: Error) => showToast(error.message, { tone: "failed" }));
          }}
        />
      )}
      {downloads.length > 0 && <RunningDownloads downloads={downloads} />}
      {menu && element && <PageMenu request={menu} page={element} onOpen={(url) => onOpen({ url })} />}
    </>
  );
}
