import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInTab } from "../page/call-in-tab.ts";

const longestReadingMs = 4000;

type ShownPage = Pick<DockedBrowserAgent, "tabs" | "ownersTabId" | "currentUrl" | "currentTitle">;

/** What the owner means by "this page": the one that he looks at, also while a task is at work in another. */
export function pageOnScreen({ tabs, ownersTabId, currentUrl, currentTitle }: ShownPage): { url: string; title: string } {
  return tabs.find(({ id }) => id === ownersTabId) ?? { url: currentUrl, title: currentTitle };
}

/** Its text, as the page has it; null where it is the agent's own, which that reads itself. */
export async function readOwnersPage({ tabWebviews, ownersTabId }: Pick<DockedBrowserAgent, "tabWebviews" | "ownersTabId">): Promise<string | null> {
  if (!ownersTabId) return null;
  const page = tabWebviews.get(ownersTabId);
  const answer = page && (await callInTab(page, () => document.body.innerText, [], longestReadingMs));
  return (answer?.ok && answer.value) || "";
}

/** The next task begins where he was as he sent it, unless he has closed that tab, or it is another company's. */
export async function goToOwnersTab(agent: DockedBrowserAgent, tabId: string): Promise<void> {
  const { companyEntityId } = agent.getWorkspacePartitionForActiveCompany();
  const tab = agent.tabs.find(({ id }) => id === tabId);
  if (tab && (tab.companyEntityId || companyEntityId) === companyEntityId) await agent.switchTab(tab.id);
}
