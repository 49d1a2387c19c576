import { isBotWorkspaceAppUrl } from "#bots/apps/app-address.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { findCompanyOnScreen } from "../accounts/active-workspace.ts";
import { localPartition } from "../accounts/partition-names.ts";
import type { AgentTab, DockedBrowserAgent, WorkspacePartition } from "../core/contract.ts";
import { chooseTabForNavigation, type RoutedTab } from "../routing/tab-choice.ts";
import { mayHoldOwnersText } from "../tabs/owners-typing.ts";
import { moveTab, placeTab } from "../tabs/place-tab.ts";
import type { NavigateOptions } from "./navigation-contract.ts";

interface ShownTab {
  id: string;
  isNew: boolean;
  /** Its page has to be sent to the address. Otherwise the dock is opening one there. */
  hasPage: boolean;
  /** The page is there as the owner has left it, with what he has written. */
  isAsLeft?: boolean | undefined;
}

/** Brings the tab to the front that an address opens in: one that is open already, or a new one. */
export async function showTabFor(agent: DockedBrowserAgent, address: string, options: NavigateOptions): Promise<ShownTab> {
  const { openInNewTab, forceCurrentTab, userInitiated = false } = options;
  const company = userInitiated ? findCompanyOnScreen(agent) : agent.getWorkspacePartitionForActiveCompany();
  const active = agent.tabs.find(({ id }) => id === agent.activeTabId);
  if (forceCurrentTab && active) {
    // Pages of this machine and of the web have different cookies: the tab opens another page.
    if (placeTab({ ...active, url: address }, company).partition !== active.partition) agent.syncActiveTabMetadata(address);
    return { id: active.id, isNew: false, hasPage: agent.tabWebviews.has(active.id) };
  }

  const { expectedAccount, profileLabel, partition } = agent.getEffectiveTargetPartitionForUrl(address, options);
  const target = { ...company, partition };
  const account = expectedAccount ? { expectedAccount, profileLabel: options.profileLabel || profileLabel } : {};
  const { reusableTabId, duplicateTabIdsToClose, action } = chooseTabForNavigation({
    tabs: openInNewTab ? agent.tabs : await protectWhatIsInUse(agent, address),
    activeTabId: agent.activeTabId,
    isUserAction: userInitiated,
    openInNewTab,
    targetDomain: programAt(address),
    targetUrl: address,
    normalizeUrl: normalizeUrlForComparison,
    extractDomain: programAt,
    defaultPartition: company.partition,
    desiredPartition: target.partition,
  });
  const tabId = reusableTabId ?? agent.activeTabId;
  if (action === "open_new_tab" || !agent.tabs.some(({ id }) => id === tabId)) {
    return { id: agent.addTab({ ...account, ...target, url: address }, { userInitiated }).id, isNew: true, hasPage: false };
  }
  // Other pages of the site may be open on purpose; a second copy of this one is not missed.
  const isCopy = ({ id, url, userProtected }: AgentTab) => duplicateTabIdsToClose.includes(id) && !userProtected && isSamePage(url, address);
  for (const copy of agent.tabs.filter(isCopy)) void agent.closeTab(copy.id);
  moveTo(agent, tabId, address, target, account);
  const hasPage = agent.tabWebviews.has(tabId);
  if (tabId !== agent.activeTabId) await agent.switchTab(tabId);
  const shown = userInitiated || !hasPage ? undefined : agent.tabs.find(({ id }) => id === tabId);
  const isThere = shown && isSamePage(shown.url, address);
  const isOwners = shown?.userProtected || (isThere && mayHoldOwnersText(agent.tabWebviews.get(tabId)));
  const isAsLeft = isOwners && (!isThere || (await agent.checkTabHasDirtyFormState(tabId)));
  return { id: tabId, isNew: false, hasPage, isAsLeft };
}

/** Its site, and the port where it has one: two companies' apps may run on this machine. */
function programAt(address: string): string {
  const port = URL.parse(address)?.port;
  return extractRegistrableDomain(address) + (port ? `:${port}` : "");
}

function isSamePage(one: string, other: string): boolean {
  return normalizeUrlForComparison(one) === normalizeUrlForComparison(other);
}

/** Whoever opens a program by the start of its site gets the page of it that is open already. */
function isWithin(url: string, address: string): boolean {
  const [shown, wanted] = [URL.parse(url), URL.parse(address)];
  return shown?.origin === wanted?.origin && wanted?.pathname === "/" && wanted.search + wanted.hash === "";
}

/**
 * Nobody's unsent form, no bot's app, and not the page that the owner looks at, is taken for another address. Where he has handed back the
 * very page that is wanted, the agent goes on in it: some programs work only in the first tab that has them open.
 */
function protectWhatIsInUse(agent: DockedBrowserAgent, address: string): Promise<RoutedTab[]> {
  const program = programAt(address);
  const { companyEntityId } = agent.getWorkspacePartitionForActiveCompany();
  return Promise.all(agent.tabs.map(async (tab) => {
    // Companies share the cookies of this machine's pages, and their apps may have the same port, one after the other.
    const isOthersApp = tab.partition === localPartition && tab.url !== "" && ![undefined, "", companyEntityId].includes(tab.companyEntityId);
    if (isOthersApp || isBotWorkspaceAppUrl(tab.url)) return { ...tab, userProtected: true };
    const isWanted = isSamePage(tab.url, address) || isWithin(tab.url, address);
    if (tab.userProtected) return { ...tab, userProtected: tab.id === agent.ownersTabId || !isWanted };
    if (tab.id === agent.activeTabId) {
      // What the agent has typed there for itself is no loss.
      const isOwnersForm = !isSamePage(tab.url, address) && mayHoldOwnersText(agent.tabWebviews.get(tab.id)) && (await agent.checkTabHasDirtyFormState(tab.id));
      return isOwnersForm ? { ...tab, userProtected: true } : tab;
    }
    if (programAt(tab.url) !== program) return tab;
    const isInUse = tab.id === agent.ownersTabId || (await agent.checkTabHasDirtyFormState(tab.id));
    return isInUse ? { ...tab, userProtected: true } : tab;
  }));
}

/** An empty tab goes to the company and account that the address is for. Without a page there, the dock opens the address. */
function moveTo(
  agent: DockedBrowserAgent, tabId: string, address: string, place: WorkspacePartition, account: Partial<AgentTab>,
): void {
  const tab = agent.tabs.find(({ id }) => id === tabId);
  if (!tab) return;
  const keepsPage = agent.tabWebviews.has(tabId) && tab.partition === place.partition;
  if (!keepsPage) agent.tabWebviews.delete(tabId);
  agent.changeTab(tabId, { ...moveTab(tab, place), ...account, ...(!keepsPage && { url: address, adopt: undefined }) });
}
