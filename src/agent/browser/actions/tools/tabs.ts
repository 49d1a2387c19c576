import { actionText } from "#conversation/protocol/agent-action.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { awaitAnswers } from "../press/step-at-work.ts";
import { withPage, type ToolHandler, type ToolStep } from "../tool-step.ts";
import { closeFrontTab, switchRealChromeTab } from "./real-chrome.ts";

export const switchTab: ToolHandler = async (step) => {
  const { agent, action } = step;
  const switched = agent.viewMode === "chrome" ? await switchRealChromeTab(step, wantedTab(step)) : null;
  if (switched !== null) return switched;
  const tab = agent.findTabByQueryOrId(wantedTab(step));
  if (!tab) return noSuchTab(step);
  await agent.switchTab(tab.id);
  if (tab.isAsleep) await agent.waitForNetworkAndDomIdle();
  // It may show another account than the one that is meant.
  else await agent.scanTabAccount(tab.id);
  agent.logActivity(action.tool, `Switched to ${tab.title || tab.url}`);
  return tab.url ? withPage(step, `✅ Switched to ${tab.url}`) : "✅ Switched to an empty tab.";
};

export const closeTab: ToolHandler = async (step) => {
  const { agent, action } = step;
  if (agent.viewMode === "chrome" && !wantedTab(step)) return closeFrontTab(step);
  const tab = agent.findTabByQueryOrId(wantedTab(step) || agent.activeTabId);
  if (!tab) return noSuchTab(step);
  if (tab.userProtected) return `⚠️ The owner works in "${tab.title || tab.url}": leave that tab open.`;
  const isOnly = agent.tabs.length === 1;
  await leave(agent.tabWebviews.get(tab.id));
  await agent.closeTab(tab.id);
  agent.logActivity(action.tool, `Closed ${tab.title || tab.url || "an empty tab"}`, { url: tab.url });
  if (isOnly) return "✅ This was the only tab: it shows the search page now.";
  return `✅ Closed the tab. Open now:\n${listTabs(step)}`;
};

/** What a page sends when it is closed can't be held. */
async function leave(page: DockedWebviewElement | undefined): Promise<void> {
  if (!page?.getURL().startsWith("http")) return;
  await page.loadURL("about:blank").catch(() => {});
  await awaitAnswers();
}

function wantedTab({ action }: ToolStep): string {
  return actionText(action, "target", "tabId", "url", "query", "text");
}

function noSuchTab(step: ToolStep): string {
  return `⚠️ No open tab matches "${wantedTab(step)}". Open tabs:\n${listTabs(step)}`;
}

function listTabs({ agent }: ToolStep): string {
  return agent.tabs
    .map((tab, index) => `#${index + 1} "${tab.title || "Empty tab"}" ${tab.url}${tab.id === agent.activeTabId ? " [ACTIVE]" : ""}`)
    .join("\n");
}
