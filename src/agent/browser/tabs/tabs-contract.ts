import type { DockedWebviewElement, DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import type { AgentTab } from "../core/contract.ts";

/** Something that befell the tabs without the agent's doing. */
interface TabNews {
  text: string;
  /** Another page has come to the front than the one that the agent saw last. */
  isPageChanged?: boolean;
}

/** How the task at work stands with the tabs. Each task begins with a new record. */
export interface TaskTabs {
  /** Since the agent's last step. */
  news: readonly TabNews[];
  /** The company that was active at the agent's last step; "" before its first one. */
  companyId: string;
  /** The tabs that the agent has opened, unless the owner has looked at them; the one used last is the last. */
  ids: readonly string[];
  /** All tabs in the order in which the model has read them last: its numbers mean these, whatever was closed since. */
  listed: readonly string[];
  /** The dock has been turned to the browser. */
  hasShownScreen: boolean;
  /** The tab that the agent was in before it opened a video beside it; "" for none. */
  leftForVideo: string;
}

export interface TabFields {
  tabs: readonly AgentTab[];
  activeTabId: string;
  /** Of the active tab. */
  currentUrl: string;
  currentTitle: string;
  isLoading: boolean;
  recentConsoleErrors: readonly string[];
  tabWebviews: Map<string, DockedWebviewElement>;
  /** What a tab's page asks in a window of its own, by the tab's id. Until the answer it runs no script. */
  pageDialogs: Map<string, DockedWebviewEvents["dialog"]>;
  taskTabs: TaskTabs;
  /** What the owner looks at while the agent works in the active tab; "" when he sees that one. */
  ownersTabId: string;
  /** The tabs that have been in front, by their ids; the last one is the last. */
  shownTabs: Set<string>;
  /** Plays the video that goes with a task; "" for none. */
  companionVideoTabId: string;
}

type TabAccountPatch = Partial<
  Pick<
    AgentTab,
    | "partition" | "signedInAccount" | "expectedAccount" | "isExpectedHere" | "profileLabel" | "accountMatchStatus" | "matchedWrongCompany"
    | "mismatchReason" | "accepted" | "hasUnsavedFormState"
  >
>;

/** Not the agent's own doing: while it works, the owner sees the tab, and the agent stays in its own. */
interface OwnersDoing {
  userInitiated?: boolean;
}

interface NewTab extends OwnersDoing {
  /** The tab whose page opened it: it comes back to the front when this one is closed. */
  openerId?: string;
  /** The page in front stays there. */
  isBehind?: boolean;
}

export interface TabMethods {
  /** The new tab comes to the front, unless it is to stay behind. */
  addTab(start?: Partial<Omit<AgentTab, "id">>, options?: NewTab): AgentTab;
  /** Takes a tab's id, "#2", or words of its title or address. */
  findTabByQueryOrId(query: string): AgentTab | null;
  /** In real Chrome, it ends when the page that the tab stands for is in front there. */
  switchTab(idOrQuery: string, options?: OwnersDoing): Promise<void>;
  /** The only tab goes to the search page instead; then this ends when it is there. */
  closeTab(idOrQuery: string, options?: OwnersDoing): Promise<void>;
  /** The owner has taken the tab over. */
  markTabUserProtected(tabId: string, isProtected: boolean): void;
  /** Opens a video beside the page at work, in a tab that is kept for them. */
  openCompanionVideoTab(url: string, signal: AbortSignal): Promise<{ ok: boolean; error?: string }>;
  /** Silences the video's tab, which waits for the next one, and shows another. */
  parkCompanionVideoTab(tabId: string, nextTab: string): Promise<void>;
  /** The caller emits. */
  changeTab(tabId: string, change: Partial<AgentTab>): void;
  /** Where the agent is from now on; without a tab, in the same one. The caller emits. */
  setCurrentPage(page: { url: string; title: string; tabId?: string }): void;
  clearConsoleErrors(): void;
  /** The next task has nothing to do with the tabs of the last one. */
  forgetTaskTabs(): void;
  updateTabUrlAndTitle(tabId: string, url?: string, title?: string, isLoading?: boolean): void;
  /** Gives the active tab, or the named one, another address, and the partition that it belongs in. The caller emits. */
  syncActiveTabMetadata(url?: string, title?: string, tabId?: string): void;
  /** An empty text replaces what was there, a missing field doesn't. */
  updateTabAccountMetadata(tabId: string, patch: TabAccountPatch): void;
  /** Whether the page holds something typed, or the cursor stands in one of its fields. */
  checkTabHasDirtyFormState(tabId: string): Promise<boolean>;
  registerTabWebview(tabId: string, element: DockedWebviewElement | null): void;
  getActiveWebview(): DockedWebviewElement | null;
  /** Has the docked page load the address that the agent is at. */
  syncDockedWebviewToCurrentUrl(): void;
}
