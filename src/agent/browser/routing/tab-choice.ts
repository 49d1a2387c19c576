/** What these decisions read of an open tab. */
export interface RoutedTab {
  id: string;
  url: string;
  title: string;
  partition?: string;
  /** The owner has taken this tab over: the agent leaves it alone. */
  userProtected?: boolean;
  expectedAccount?: string;
  signedInAccount?: string;
}

export interface TabChoice {
  action: "use_current_forced" | "reuse_tab" | "open_new_tab" | "reuse_current_same_domain";
  /** Comes with "reuse_tab". */
  reusableTabId?: string;
  duplicateTabIdsToClose: string[];
}

interface NavigationFacts {
  forceCurrentTab?: boolean;
  tabs: readonly RoutedTab[];
  activeTabId: string;
  /** False: the agent does it. */
  isUserAction: boolean;
  openInNewTab?: boolean;
  targetDomain: string;
  targetUrl: string;
  /** One form for addresses that show the same page. */
  normalizeUrl: (url: string) => string;
  extractDomain: (url: string) => string;
  /** Of tabs that name none. */
  defaultPartition: string;
  desiredPartition: string;
}

/** The tab in which an address opens. */
export function chooseTabForNavigation(facts: NavigationFacts): TabChoice {
  const { tabs, activeTabId, isUserAction, openInNewTab, targetDomain, extractDomain } = facts;
  const choose = (action: TabChoice["action"]): TabChoice => ({ action, duplicateTabIdsToClose: [] });
  if (facts.forceCurrentTab) return choose("use_current_forced");

  const isDesired = ({ partition }: RoutedTab) => (partition || facts.defaultPartition) === facts.desiredPartition;
  const isFree = ({ userProtected }: RoutedTab) => isUserAction || !userProtected;
  const active = tabs.find(({ id }) => id === activeTabId);
  if (!openInNewTab && targetDomain) {
    const candidates = tabs.filter((tab) => extractDomain(tab.url) === targetDomain && isDesired(tab) && isFree(tab));
    const wanted = facts.normalizeUrl(facts.targetUrl);
    const reused = candidates.find(({ url }) => facts.normalizeUrl(url) === wanted)
      ?? candidates.find((tab) => tab === active)
      ?? candidates[0];
    if (reused) {
      const others = candidates.filter((tab) => tab !== reused && !tab.userProtected);
      return { action: "reuse_tab", reusableTabId: reused.id, duplicateTabIdsToClose: others.map(({ id }) => id) };
    }
  }

  if (openInNewTab || !(active ? isFree(active) : isUserAction)) return choose("open_new_tab");
  const isInUse = active && !isBlank(active, tabs.length === 1);
  const isElsewhere = isInUse && (!isDesired(active) || (!isUserAction && extractDomain(active.url) !== targetDomain));
  return choose(isElsewhere ? "open_new_tab" : "reuse_current_same_domain");
}

const searchHome = /^https?:\/\/(?:www\.)?google\.com(?:\/|\/webhp(?:[?#].*)?)?$/i;

/** The first tab shows the search page from the start. */
function isBlank({ url, userProtected }: RoutedTab, isOnlyTab: boolean): boolean {
  return !url || url === "about:blank" || (isOnlyTab && !userProtected && searchHome.test(url));
}

/** What was noted of the docked tab when the agent left it for real Chrome. */
export interface StashedTab {
  tabId: string;
  url: string;
  title: string;
  activeSubTabs?: readonly string[];
}

export interface RestoredTab {
  tabId: string;
  url: string;
  title: string;
  activeSubTabs: string[];
  /** The page is still there as it was left. */
  preserveWithoutWebviewReload: boolean;
}

/** The docked tab that comes back after a detour through real Chrome. */
export function chooseDockedTabToRestore({
  stashedTab,
  existingTabs,
  fallbackActiveTabId,
  fallbackUrl,
  fallbackTitle,
}: {
  stashedTab?: StashedTab | null;
  existingTabs: readonly RoutedTab[];
  fallbackActiveTabId: string;
  fallbackUrl: string;
  fallbackTitle: string;
}): RestoredTab {
  const tabId = stashedTab?.tabId || fallbackActiveTabId;
  const tab = existingTabs.find(({ id }) => id === tabId);
  const stash = stashedTab?.tabId ? stashedTab : null;
  return {
    tabId,
    url: tab?.url || stash?.url || fallbackUrl,
    title: tab?.title || stash?.title || fallbackTitle,
    activeSubTabs: [...(stash?.activeSubTabs ?? [])],
    preserveWithoutWebviewReload: stash !== null || tab !== undefined,
  };
}
