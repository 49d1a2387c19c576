import { useEffect, useState } from "react";
import type { DockedViewState, DownloadProgress } from "#common/operations/docked-view-operations.ts";
import "#platform/docked-webview/docked-webview.ts";
import type { DockedWebviewElement, DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { classes } from "../../kit/classes.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import type { BrowserTab } from "./browser-tabs.ts";
import { FileRequest } from "./FileRequest.tsx";
import { PageDialog } from "./PageDialog.tsx";
import { PageMenu } from "./PageMenu.tsx";
import { RunningDownloads } from "./RunningDownloads.tsx";

interface DockedPageProps {
  tab: BrowserTab;
  isActive: boolean;
  /** Where the page's element is found while it is mounted, by the tab's id. */
  elements: Map<number, DockedWebviewElement>;
  onState: (state: DockedViewState) => void;
  onOpen: (start: Partial<BrowserTab>) => void;
  onClose: () => void;
}

/** A tab's page, and all that a page may ask of its owner. Hidden pages stay mounted and run on. */
export function DockedPage({ tab, isActive, elements, onState, onOpen, onClose }: DockedPageProps) {
  const [element, setElement] = useState<DockedWebviewElement | null>(null);
  const [dialog, setDialog] = useState<DockedWebviewEvents["dialog"] | null>(null);
  const [fileRequest, setFileRequest] = useState<DockedWebviewEvents["file-chooser"] | null>(null);
  const [downloads, setDownloads] = useState<readonly DownloadProgress[]>([]);
  const [menu, setMenu] = useState<DockedWebviewEvents["context-menu"] | null>(null);

  useEffect(() => {
    if (element) elements.set(tab.id, element);
    element?.focus();
    return () => void elements.delete(tab.id);
  }, [element, elements, tab.id]);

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
        src={tab.src}
        partition={tab.partition}
        adopt={tab.adopt}
        allowpopups
        // By its own class the element notices that nobody sees it, and spares the pictures.
        className={classes("size-full", !isActive && "opacity-0")}
        onstate={({ detail }) => onState(detail.state)}
        onpopup={({ detail }) => onOpen({ adopt: detail.popupId, src: detail.url, partition: detail.partition })}
        onclose={onClose}
        ondialog={({ detail }) => setDialog(detail)}
        ondialog-closed={() => setDialog(null)}
        onfile-chooser={({ detail }) => setFileRequest(detail)}
        oncontext-menu={({ detail }) => setMenu(detail)}
        ondownload={({ detail }) => followDownload(detail)}
      />
      {dialog && (
        <PageDialog
          dialog={dialog}
          site={siteOf(tab.page.url)}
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
      {menu && element && <PageMenu request={menu} page={element} onOpen={(src) => onOpen({ src })} />}
    </div>
  );
}

function siteOf(url: string): string {
  return URL.parse(url)?.host || "This page";
}
