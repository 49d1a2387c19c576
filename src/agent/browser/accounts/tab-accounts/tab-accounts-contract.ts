import type { AgentTab, WorkspacePartition } from "../../core/contract.ts";

/** Where a navigation should open. */
export interface TargetPartitionChoice extends WorkspacePartition {
  /** "" when no account is meant. */
  expectedAccount: string;
  profileLabel: string;
}

interface TargetPartitionOptions {
  partition?: string;
  expectedAccount?: string;
  inheritActiveTabExpectedAccount?: boolean;
  ignorePromptAccountInference?: boolean;
  forceIsolatedAcctPartition?: boolean;
}

interface IsolatedProfileSwitch {
  switched: boolean;
  /** What the model reads; "" when nothing was switched. */
  message: string;
}

export interface TabAccountMethods {
  /** Looks at every open page for the account that it shows. */
  preflightScanAllOpenTabs(timeoutMs?: number): Promise<void>;
  /** The same for one tab; called whenever its page has loaded or was acted on. */
  scanTabAccount(tabId: string, timeoutMs?: number): Promise<void>;
  syncPassiveTabAccountSignals(tabId: string, signals: readonly string[], pageTitle?: string): void;
  getEffectiveTargetPartitionForUrl(url: string, options?: TargetPartitionOptions): TargetPartitionChoice;
  /** Opens the target in the expected account's own profile when the tab is signed in to another. */
  ensureIsolatedProfileTabForAccount(
    request: { expectedEmail: string; targetUrl: string; activeTab: AgentTab | undefined },
    signal: AbortSignal,
  ): Promise<IsolatedProfileSwitch>;
  /** Gives the partition that was opened, "" when none was. Without an id: the active tab. */
  openTabInIsolatedProfile(tabId?: string, email?: string): Promise<string>;
  /** The account that the tab shows is the right one. Without an id: the active tab. */
  dismissTabMismatch(tabId?: string): void;
}
