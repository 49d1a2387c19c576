import type { RealChromeTab } from "#common/operations/real-chrome-operations.ts";

/** The docked tab that the agent left for real Chrome. */
interface DockedTabStash {
  tabId: string;
  url: string;
  title: string;
  partition: string;
  expectedAccount?: string;
  activeSubTabs: readonly string[];
}

interface ChromeErrorState {
  tabId: string;
  /** The error page's own address. */
  url: string;
  title: string;
  /** The address that failed. */
  targetUrl: string;
  detectedAt: number;
}

/** What the host last told of the owner's real Chrome, and how the agent came there. */
export interface RealChromeFields {
  realChromeRunning: boolean;
  realChromeTabs: readonly RealChromeTab[];
  realChromeActiveTargetId: string;
  realChromeActiveProfileEmail: string;
  realChromeWindowCount: number;
  chromeReturnDockedTabState: DockedTabStash | null;
  lastChromeAccountEmail: string;
  accountEmailByPartition: Map<string, string>;
  lastChromeErrorState: ChromeErrorState | null;
  lastChromeViewportSize: { width: number; height: number } | null;
  /** The browser that the running turn keeps to; null leaves the choice to each step. */
  turnPinnedBrowserSurface: "chrome" | "docked" | null;
}

export interface RealChromeMethods {
  rememberChromeAccountForTab(email: string, partition?: string): void;
  /** "" when no account speaks for itself. */
  resolvePreferredChromeAccountEmail(explicit?: string, partition?: string, address?: string): string;
  captureDockedTabSnapshotBeforeChrome(): void;
  restorePreservedDockedStateAfterChromeExit(fallbackUrl?: string): void;
  /** Gives what the model reads; null when real Chrome could not be opened. */
  escalateToRealChromeSession(request: { url: string; reason: string; accountEmail?: string }): Promise<string | null>;
  /** True when real Chrome runs and is shown now. */
  focusRealChromeTarget(): Promise<boolean>;
  openRealChromeTab(url?: string, accountEmail?: string): Promise<boolean>;
  activateRealChromeTab(targetId: string, profileKey: string): Promise<boolean>;
  closeRealChromeTab(targetId: string, profileKey: string): Promise<boolean>;
  /** Without a profile, every window. */
  closeRealChromeWindow(profileKey?: string): Promise<void>;
  /** What `navigateToUrl` does while real Chrome is in front. */
  navigateInRealChrome(url: string, accountEmail: string | undefined, signal: AbortSignal): Promise<{ ok: boolean; error?: string }>;
  hasOpenRealChromeTabForTarget(url: string): boolean;
  maybeReturnFromChromeToDockedForTarget(
    targetUrl: string,
    toolName: string,
    explicitBrowser?: string,
  ): Promise<{ returnedFromChrome: boolean; preservedUrlAlreadyAtTarget: boolean }>;
  markChromeErrorDetected(error: { tabId?: string; url?: string; title?: string; targetUrl?: string }): void;
  detachToDockedKeepingRealChrome(): Promise<void>;
  setTurnPinnedBrowserSurface(surface: "chrome" | "docked" | null): void;
}
