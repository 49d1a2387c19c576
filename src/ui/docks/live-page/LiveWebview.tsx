import { useEffect, useImperativeHandle, useRef, useState, type Ref } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { DockedViewState } from "#common/operations/docked-view-operations.ts";
import type { DockedWebviewElement, DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { WebPage, type OpenedPage } from "../browser/WebPage.tsx";
import { partitionOfRole, type PreviewRole } from "./preview-roles.ts";

export interface LiveWebviewHandle {
  /** Where the page is now. */
  getURL(): string;
  /** Runs in the page's own world. Rejects when the script throws, when the page is left, and after `timeoutMs` (30 seconds). */
  executeJavaScript(code: string, options?: { hasUserGesture?: boolean; timeoutMs?: number }): Promise<unknown>;
  /** A PNG or JPEG as `data:` address. */
  capturePage(): Promise<string>;
  focus(): void;
  travel(step: "goBack" | "goForward" | "reload" | "stop"): void;
  /** Rejects when the address can't be loaded. */
  loadURL(url: string): Promise<void>;
}

interface LiveWebviewProps {
  ref?: Ref<LiveWebviewHandle>;
  /** What it is a view of, for those who can't see it. */
  label: string;
  /** Another address is opened in the page that stands. */
  url: string;
  /** As whom the owner looks at it. */
  role?: PreviewRole;
  onState?: (state: DockedViewState) => void;
  /** `isNewPage` is false where the page only changed its own address. */
  onNavigate?: (url: string, isNewPage: boolean) => void;
  onConsole?: (message: DockedWebviewEvents["console-message"]) => void;
  onFailedLoad?: (failure: DockedWebviewEvents["did-fail-load"]) => void;
}

/** The owner's app as it runs, in a page of his own that the agent has nothing to do with. It fills its place, which is `relative`. */
export function LiveWebview({ role = "owner", onNavigate, ...props }: LiveWebviewProps) {
  const [place, setPlace] = useState(props.url);
  return (
    <RolePage
      // A page can't change its cookies: for another role it is another page, at the same address.
      key={role}
      role={role}
      firstUrl={place}
      onNavigate={(url, isNewPage) => {
        setPlace(url);
        onNavigate?.(url, isNewPage);
      }}
      {...props}
    />
  );
}

interface RolePageProps extends LiveWebviewProps {
  role: PreviewRole;
  firstUrl: string;
}

function RolePage({ ref, label, firstUrl, url, role, onState, onNavigate, onConsole, onFailedLoad }: RolePageProps) {
  const [element, setElement] = useState<DockedWebviewElement | null>(null);
  const [start] = useState(firstUrl);
  const lastUrl = useRef(url);

  useEffect(() => {
    if (!element || url === lastUrl.current) return;
    lastUrl.current = url;
    // The host takes it along when its server moves.
    if (element.getURL() === url) return;
    // A page that can't be reached says so itself.
    element.loadURL(url).catch(() => {});
  }, [element, url]);

  useEffect(() => {
    if (!element) return;
    const listening = new AbortController();
    const { signal } = listening;
    element.addEventListener("did-navigate", ({ detail }) => onNavigate?.(detail.url, true), { signal });
    element.addEventListener("did-navigate-in-page", ({ detail }) => onNavigate?.(detail.url, false), { signal });
    element.addEventListener("console-message", ({ detail }) => onConsole?.(detail), { signal });
    return () => listening.abort();
  }, [element, onNavigate, onConsole]);

  useImperativeHandle(ref, () => handleOf(element), [element]);

  return (
    <WebPage
      element={element}
      onElement={setElement}
      src={start}
      partition={partitionOfRole(role)}
      aria-label={label}
      className="size-full"
      onstate={({ detail }) => onState?.(detail.state)}
      ondid-fail-load={({ detail }) => onFailedLoad?.(detail)}
      onOpen={openInBrowser}
    />
  );
}

/** What the app opens in a window of its own. */
function openInBrowser(page: OpenedPage): void {
  dockedBrowserAgent.addTab(page, { userInitiated: true });
  sendWindowEvent("daravor-open-right-dock", "screen");
}

function handleOf(element: DockedWebviewElement | null): LiveWebviewHandle {
  const page = (): DockedWebviewElement => {
    if (!element) throw new Error("The page isn't open yet.");
    return element;
  };
  return {
    getURL: () => element?.getURL() ?? "",
    executeJavaScript: async (code, { hasUserGesture = false, timeoutMs } = {}) => page().executeJavaScript(code, hasUserGesture, timeoutMs),
    capturePage: async () => (await page().capturePage()).toDataURL(),
    focus: () => element?.focus(),
    travel: (step) => void element?.[step](),
    loadURL: async (url) => page().loadURL(url),
  };
}
