import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";

export interface NavigationFields {
  /** Tabs whose page wants to see a human before it shows more, each with the address at which it does. */
  embeddedChallengeByTabId: Map<string, string>;
}

export interface NavigateOptions {
  /** Also when the owner has taken the active tab over, or it is another company's. */
  forceCurrentTab?: boolean;
  openInNewTab?: boolean;
  /** The owner asked for it, not the agent. */
  userInitiated?: boolean;
  partition?: string;
  expectedAccount?: string;
  profileLabel?: string;
  /** The browser to use; else the one in front. */
  explicitBrowser?: "chrome" | "docked";
  signal?: AbortSignal;
}

export interface BoundedLoad {
  ok: boolean;
  timedOut: boolean;
  error?: string;
}

/** None of these throws. */
export interface NavigationMethods {
  /** Ends when the page has loaded and settled, or its time is up. */
  navigateToUrl(url: string, options?: NavigateOptions): Promise<{ ok: boolean; error?: string }>;
  loadWebviewUrlBounded(
    page: DockedWebviewElement | null, url: string, limitMs?: number, signal?: AbortSignal,
  ): Promise<BoundedLoad>;
  /** Ends when the page has loaded and stands still, or after a few seconds. */
  waitForNetworkAndDomIdle(options?: { timeoutMs?: number; domQuietMs?: number }): Promise<void>;
  waitForDomSettle(longestMs?: number, shortestMs?: number): Promise<void>;
  waitForPageFullyLoaded(longestMs: number, pauseMs: number): Promise<void>;
  /** A page that wants to see a human. Without a page: the one in front. */
  isWebviewChallengeScreen(page?: DockedWebviewElement): boolean;
  markTabEmbeddedChallengeDetected(tabId: string, isShown: boolean, url: string): void;
}
