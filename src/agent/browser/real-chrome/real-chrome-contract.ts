import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { RealChromeTab } from "#common/operations/real-chrome-operations.ts";
import type { DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import type { AgentTab } from "../core/contract.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";

/** The docked tab that the agent left for real Chrome. */
interface DockedTabStash {
  /** The task that has left it for real Chrome. */
  leftBy?: TaskFacts | null;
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
  /** Why real Chrome did not do what it was asked last, "" when it did. */
  realChromeProblem: string;
  chromeReturnDockedTabState: DockedTabStash | null;
  lastChromeAccountEmail: string;
  /** The company that it was used for; "" without a project. */
  lastChromeCompanyId: string;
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
  /** Gives what the model reads; null when real Chrome could not be opened, with the reason in `realChromeProblem`. */
  escalateToRealChromeSession(
    request: { url: string; reason: string; accountEmail?: string; signal?: AbortSignal },
  ): Promise<string | null>;
  /** True when real Chrome runs and is shown now. */
  focusRealChromeTarget(): Promise<boolean>;
  /** Takes over what the owner has done there himself. The agent stays where it is. */
  refreshRealChromeTabs(): Promise<void>;
  openRealChromeTab(url?: string, accountEmail?: string, signal?: AbortSignal): Promise<boolean>;
  activateRealChromeTab(targetId: string, profileKey: string): Promise<boolean>;
  closeRealChromeTab(targetId: string, profileKey: string): Promise<boolean>;
  /** Without a profile, every window. */
  closeRealChromeWindow(profileKey?: string): Promise<void>;
  /** Opens an address in the tab that real Chrome has in front, or in that of the account's profile. */
  navigateInRealChrome(url: string, accountEmail?: string, signal?: AbortSignal): Promise<{ ok: boolean; error?: string }>;
  execScriptInRealChrome(script: string, timeoutMs: number, frame?: FrameWay): Promise<unknown>;
  /** What the page in front asks in a window of its own, in the docked browser as well. */
  findOpenDialog(): Promise<DockedWebviewEvents["dialog"] | undefined>;
  /** False when the owner has closed it. */
  pressKeyInRealChrome(key: string): Promise<boolean>;
  /** False where there is no page to go back to. */
  goBackInRealChrome(): Promise<boolean>;
  /** `waitForNetworkAndDomIdle` while real Chrome is in front; afterwards the agent knows where its page is. */
  waitForRealChromeIdle(): Promise<void>;
  /**
   * Called with the page that a navigation has opened: what Google refuses to show in a docked page goes on in real
   * Chrome. Gives what the model reads of it there; null where the page is fine.
   */
  continueRefusedPageInRealChrome(signal: AbortSignal): Promise<string | null>;
  /** Tells the model as whom it works in real Chrome, and what else is open there; "" in the docked browser. */
  describeRealChromeProfile(page: { title: string; text: string; accountSignals: readonly string[] }): string;
  /** What a change of the docked tab means while real Chrome is in front. */
  followTabSwitchInRealChrome(tab: AgentTab, isByOwner: boolean): Promise<void>;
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
