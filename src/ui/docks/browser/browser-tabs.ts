import type { DockedViewState } from "#common/operations/docked-view-operations.ts";

export interface BrowserTab {
  id: number;
  /** Empty until the owner has said where to go. */
  src: string;
  partition: string;
  /** The page exists already: another one opened it. */
  adopt?: number;
  page: DockedViewState;
}

export interface BrowserTabs {
  tabs: readonly BrowserTab[];
  activeId: number;
}

/** The partition of the studio's own workspace. */
const ownPartition = "persist:company_vyra_bot_studio";
const emptyPage: DockedViewState = { url: "", title: "", isLoading: false, canGoBack: false, canGoForward: false };
let lastId = 0;

export function openTab({ tabs }: Pick<BrowserTabs, "tabs">, start: Partial<BrowserTab> = {}): BrowserTabs {
  const tab = { src: "", partition: ownPartition, page: emptyPage, ...start, id: ++lastId };
  return { tabs: [...tabs, tab], activeId: tab.id };
}

export function changePage(state: BrowserTabs, id: number, page: Partial<DockedViewState>): BrowserTabs {
  const change = (tab: BrowserTab) => ({ ...tab, src: tab.src || (page.url ?? ""), page: { ...tab.page, ...page } });
  return { ...state, tabs: state.tabs.map((tab) => (tab.id === id ? change(tab) : tab)) };
}

/** The neighbour takes its place; the last tab leaves an empty one. */
export function closeTab(state: BrowserTabs, id: number): BrowserTabs {
  const index = state.tabs.findIndex((tab) => tab.id === id);
  const tabs = state.tabs.filter((tab) => tab.id !== id);
  const neighbour = tabs[index] ?? tabs.at(-1);
  if (!neighbour) return openTab({ tabs });
  return { tabs, activeId: state.activeId === id ? neighbour.id : state.activeId };
}
