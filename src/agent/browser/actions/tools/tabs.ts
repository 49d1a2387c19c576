/*
 * Switches and closes tabs, in real Chrome when that is in front and otherwise in the docked
 * browser. Each tool asks the real Chrome helper first and goes on to the docked tabs when it gets
 * null. Closing has more hurdles than switching: an unclear name, a tab the owner works in, and
 * text not sent yet each stop it. Tab numbers in the messages are places in the agent's full list.
 */
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import type { AgentTab } from "../../core/contract.ts";
import { tabsMeantBy } from "../../tabs/open-tabs.ts";
import { mayHoldOwnersText } from "../../tabs/owners-typing.ts";
import { awaitAnswers } from "../press/step-at-work.ts";
import { withPage, type ToolHandler, type ToolStep } from "../tool-step.ts";
import { closeRealChromeTab, switchRealChromeTab } from "./real-chrome.ts";

export const switchTab: ToolHandler = async (step) => {
  const { agent, action } = step;
  const switched = agent.viewMode === "chrome" ? await switchRealChromeTab(step, wantedTab(step)) : null;
  if (switched !== null) return switched;
  const tab = agent.findTabByQueryOrId(wantedTab(step));
  if (!tab) return noSuchTab(step);
  await agent.switchTab(tab.id);
  // A page that sleeps has to load again first, so this waits for it and doesn't scan the account.
  if (tab.isAsleep) await agent.waitForNetworkAndDomIdle();
  // It may show another account than the one that is meant.
  else await agent.scanTabAccount(tab.id);
  agent.logActivity(action.tool, `Switched to ${tab.title || tab.url}`);
  return tab.url ? withPage(step, `✅ Switched to ${tab.url}`) : "✅ Switched to an empty tab.";
};

export const closeTab: ToolHandler = async (step) => {
  const { agent, action } = step;
  const closed = agent.viewMode === "chrome" ? await closeRealChromeTab(step, wantedTab(step)) : null;
  if (closed !== null) return closed;
  // Without a name the active tab is meant.
  const meant = tabsMeantBy(agent, wantedTab(step) || agent.activeTabId);
  const [tab] = meant;
  if (!tab) return noSuchTab(step);
  // Several matches with one and the same address are no doubt, and the first is closed. Different
  // addresses close nothing.
  if (meant.some(({ url }) => url !== tab.url)) return `⚠️ Nothing was closed: "${wantedTab(step)}" can be several tabs. Name one by its number:\n${listTabs(step, meant)}`;
  if (tab.userProtected) return `⚠️ The owner works in "${tab.title || tab.url}": leave that tab open.`;
  // The page is asked about its forms only if the first check says that the owner's text may be
  // there at all.
  if (mayHoldOwnersText(agent.tabWebviews.get(tab.id)) && (await agent.checkTabHasDirtyFormState(tab.id))) return `⚠️ Something of the owner's stands in "${tab.title || tab.url}" that isn't sent yet: leave that tab open.`;
  // Counted before the closing, because the list may be another one afterwards.
  const isOnly = agent.tabs.length === 1;
  // The page is led away while its tab still exists, so that what it sends on leaving goes out
  // before the tab is gone.
  await leave(agent.tabWebviews.get(tab.id));
  await agent.closeTab(tab.id);
  agent.logActivity(action.tool, `Closed ${tab.title || tab.url || "an empty tab"}`, { url: tab.url });
  if (isOnly) return "✅ This was the only tab: it shows the search page now.";
  return `✅ Closed the tab. Open now:\n${listTabs(step)}`;
};

/** What a page sends when it is closed can't be held. */
async function leave(page: DockedWebviewElement | undefined): Promise<void> {
  // A tab without a page, or one that shows no web address, has nothing to send and is closed at
  // once.
  if (!page?.getURL().startsWith("http")) return;
  // A failure to load the blank page is ignored, so it can't keep the tab from being closed.
  await page.loadURL("about:blank").catch(() => {});
  await awaitAnswers();
}

/** A page that sleeps is asked for anew: what comes of that is judged as for any other that the agent opens, unless the owner has opened the very same. */
export function withAddressAsleep(agent: ToolStep["agent"], action: ToolStep["action"]): ToolStep["action"] {
  // Other tools get their action back unchanged.
  if (action.tool !== "switch_tab") return action;
  const tab = agent.viewMode === "chrome" ? null : agent.findTabByQueryOrId(wantedTab({ action }));
  // True only while the tab still shows the address it was opened with; once it has moved on, the
  // owner's opening no longer vouches for it.
  const isOwners = tab?.isOpenedByOwner === true && tab.url === tab.openedUrl;
  // The address is "" for a tab that is awake, unknown or in real Chrome, so a value there means
  // that a page will be loaded.
  return { ...action, addressAsleep: tab?.isAsleep ? tab.url : "", isOwnersAddress: isOwners };
}

function wantedTab({ action }: Pick<ToolStep, "action">): string {
  return actionText(action, "target", "tabId", "url", "query", "text");
}

function noSuchTab(step: ToolStep): string {
  return `⚠️ No open tab matches "${wantedTab(step)}". Open tabs:\n${listTabs(step)}`;
}

function listTabs({ agent }: ToolStep, listed: readonly AgentTab[] = agent.tabs): string {
  // The number comes from the full list even when only some tabs are shown: the second and fifth
  // tab are listed as #2 and #5, and can be named so in the next call.
  return listed
    .map((tab) => `#${agent.tabs.indexOf(tab) + 1} "${tab.title || "Empty tab"}" ${tab.url}${tab.id === agent.activeTabId ? " [ACTIVE]" : ""}`)
    .join("\n");
}
