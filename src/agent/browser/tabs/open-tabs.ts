/*
 * Opens, finds, fronts, protects and closes the tabs of the docked browser, all on the state of
 * the agent object that is passed in. A tab may be named by its id or by loose words; tabsMeantBy
 * turns the words into tabs, trying the strictest reading first. Changes to the tab list and the
 * front tab are made before emit tells the subscribers, and slower work, such as resting old pages
 * or releasing a closed one, comes after that. The agent's taskTabs remember which tabs belong to
 * its task, and under which numbers tabs were listed.
 */
import { createId } from "#common/ids.ts";
import { siteNamed } from "#common/net/address.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { searchHomeAddress } from "#common/net/web-search.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { findCompanyOnScreen } from "../accounts/active-workspace.ts";
import { tabsOfActiveCompany } from "../accounts/company-tabs.ts";
import type { AgentTab, DockedBrowserAgent, WritableAgent } from "../core/contract.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { noteForAgent } from "./agent-news.ts";
import { bringToFront, isAgentAtWork, nameOf } from "./front-tab.ts";
import { placeTab } from "./place-tab.ts";
import { restOldPages } from "./rest-old-pages.ts";
import type { TabFields, TabMethods } from "./tabs-contract.ts";

/** The dock takes the tab off the screen first. */
const releaseDelayMs = 60;

export function makeOpenTabMethods(
  agent: WritableAgent<TabFields>,
): Pick<TabMethods, "addTab" | "findTabByQueryOrId" | "switchTab" | "closeTab" | "markTabUserProtected"> {
  // An exact id wins before the query is read in any looser way.
  const findTab = (idOrQuery: string) => agent.tabs.find(({ id }) => id === idOrQuery) ?? agent.findTabByQueryOrId(idOrQuery);

  return {
    addTab(start = {}, { userInitiated = false, openerId, isBehind = false } = {}) {
      const company = userInitiated ? findCompanyOnScreen(agent) : agent.getWorkspacePartitionForActiveCompany();
      // A partition given by the caller wins over the company's. The id comes last, so that a
      // start that carries one can't bring in a duplicate.
      const given: AgentTab = { url: "", title: "", ...start, partition: start.partition || company.partition, id: createId("tab") };
      // A page that exists already stays where it is.
      const tab = given.adopt ? { ...company, ...given } : placeTab(given, company);
      const opener = agent.tabs.findIndex(({ id }) => id === openerId);
      // An opener at place 0 of three puts the new tab at 1; an unknown or missing opener gives
      // -1, and the tab goes to the end. The list is replaced and not changed in place, because
      // keepTabs compares arrays by identity to see whether it has to store them.
      agent.tabs = agent.tabs.toSpliced(opener < 0 ? agent.tabs.length : opener + 1, 0, tab);
      // A tab opened behind takes no place in the task's tabs and sends no old page to rest.
      if (isBehind) {
        agent.emit();
        return tab;
      }
      if (!userInitiated && isAgentAtWork(agent)) agent.taskTabs.ids = [...agent.taskTabs.ids, tab.id];
      bringToFront(agent, tab, userInitiated);
      agent.emit();
      void restOldPages(agent);
      return tab;
    },

    findTabByQueryOrId: (query) => tabsMeantBy(agent, query)[0] ?? null,

    async switchTab(idOrQuery, { userInitiated = false } = {}) {
      const tab = findTab(idOrQuery);
      if (!tab) return;
      bringToFront(agent, tab, userInitiated);
      agent.emit();
      if (agent.viewMode === "chrome") await agent.followTabSwitchInRealChrome(tab, userInitiated);
    },

    async closeTab(idOrQuery, { userInitiated = false } = {}) {
      const tab = findTab(idOrQuery);
      if (!tab) return;
      // The last tab is sent to the search page instead of being removed, so closing never leaves
      // the list empty.
      if (agent.tabs.length === 1) {
        await agent.navigateToUrl(searchHomeAddress, { userInitiated: true, forceCurrentTab: true, explicitBrowser: "docked" });
        return;
      }
      // Place and page have to be read before the tab is taken out of the list and the maps below.
      const index = agent.tabs.indexOf(tab);
      const page = agent.tabWebviews.get(tab.id) ?? null;
      agent.tabs = agent.tabs.filter((other) => other !== tab);
      agent.taskTabs.ids = agent.taskTabs.ids.filter((id) => id !== tab.id);
      for (const known of [agent.tabWebviews, agent.pageDialogs, agent.embeddedChallengeByTabId, agent.lastKnownValidUrlByTab, agent.shownTabs]) {
        known.delete(tab.id);
      }
      if (agent.companionVideoTabId === tab.id) agent.companionVideoTabId = "";
      if (agent.ownersTabId === tab.id) agent.ownersTabId = "";
      // Closing place 2 leads to the tab at 1, and closing place 0 to the one that has moved up to
      // 0.
      const neighbour = agent.tabs[Math.max(0, index - 1)];
      if (tab.id === agent.activeTabId && neighbour) {
        if (userInitiated) noteForAgent(agent, `The tab "${nameOf(tab)}" was closed. "${nameOf(neighbour)}" is in front now.`, true);
        bringToFront(agent, neighbour, false);
      }
      agent.emit();
      // The id is read now, while the timer below runs once the dock has let go of the page.
      const webContentsId = webContentsIdOf(page);
      const release = () => getShellBridge()?.nativeReleaseDetachedWebview?.(webContentsId ?? 0).catch(() => {});
      if (webContentsId) setTimeout(release, releaseDelayMs);
    },

    markTabUserProtected(tabId, isProtected) {
      agent.changeTab(tabId, { userProtected: isProtected });
      // A protected tab no longer counts as one of the task's own. Taking the protection away
      // doesn't put it back.
      if (isProtected) agent.taskTabs.ids = agent.taskTabs.ids.filter((id) => id !== tabId);
      agent.emit();
    },
  };
}

/** "2", "[#2]", "tab_2", or as a list of tabs writes it: `Tab 2 [ACTIVE]: "Orders" https://…` */
const numberOfTab = /^\[?(?:tab[\s_-]*)?#?\s*(\d+)\]?\.?$|^(?:tab\s*|#)(\d+)(?: \[active\])?(?::| ")/;

/** By id, number, whole address or title, or else all that have something of it. Of two companies' tabs at one site, the active company's are meant. */
export function tabsMeantBy(agent: DockedBrowserAgent, query: string): AgentTab[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return [];
  // The first group is a query that is nothing but a number, the second a number at the start of a
  // copied line.
  const [, alone, inLine] = numberOfTab.exec(wanted) ?? [];
  const number = alone ?? inLine;
  const { listed } = agent.taskTabs;
  // Numbers follow the list as it was shown, with newer tabs after it. If a and b were listed, a
  // is closed and c is new, then "2" is b, "3" is c, and "1" finds nothing. A number beyond the
  // end, such as "2024" among three tabs, goes on to be sought in addresses and titles.
  const numbered = [...listed, ...agent.tabs.map(({ id }) => id).filter((id) => !listed.includes(id))][Number(number) - 1];
  // Nothing else is meant by the number of a tab that is closed by now.
  if (numbered) return agent.tabs.filter(({ id }) => id === numbered);
  const address = normalizeUrlForComparison(wanted);
  // From strict to loose: the first way that finds any tab decides, so a whole title beats a mere
  // part of one.
  const ways: ((tab: AgentTab) => boolean)[] = [
    ({ id }) => id.toLowerCase() === wanted,
    ({ url, title }) => title.trim().toLowerCase() === wanted || (address !== "" && normalizeUrlForComparison(url) === address),
    ({ url, title, signedInAccount }) => [url, title, signedInAccount].some((text) => text?.toLowerCase().includes(wanted)),
    (tab) => !number && !/^\S+\.\S+$/.test(wanted) && holdsWordsOf(tab, wanted),
  ];
  const found = ways.map((way) => agent.tabs.filter(way)).find(({ length }) => length > 0) ?? [];
  const own = tabsOfActiveCompany(agent).filter((tab) => found.includes(tab));
  return own.length > 0 ? own : found;
}

/** "the orders of Ana" is the tab "Ana · Orders", and "Flour Mill" one of flourmill.com. */
function holdsWordsOf({ url, title }: AgentTab, wanted: string): boolean {
  // Filler words are dropped. If none are left, as with "the tab", nothing matches; without the
  // length check below, every tab would.
  const words = wordsIn(wanted).filter((word) => !/^(?:of|page|tab|the)$/.test(word));
  const site = siteNamed(url);
  const shown = wordsIn(`${site} ${title}`);
  return words.length > 0 && (words.every((word) => shown.includes(word)) || site.includes(words.join("")));
}
