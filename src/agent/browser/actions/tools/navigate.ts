import { jobberDomain } from "#settings/business-sites.ts";
import { withPage, type ToolHandler, type ToolStep } from "../tool-step.ts";
import { wantedAddress } from "../wanted-address.ts";

export const navigate: ToolHandler = (step) => open(step, false);
export const openTab: ToolHandler = (step) => open(step, true);

async function open(step: ToolStep, openInNewTab: boolean): Promise<string> {
  const { agent, action, signal } = step;
  const url = wantedAddress(action);
  if (!url && openInNewTab) {
    agent.addTab();
    return "✅ Opened an empty tab. Navigate to an address next.";
  }
  if (!url) return `⚠️ ${action.tool} needs ${action.tool === "search" ? '"query"' : 'a "url"'}.`;
  const provenance = agent.verifyDeepUrlProvenance(url);
  if (!provenance.allowed) {
    agent.logActivity(action.tool, provenance.blockedMessage, { url, status: "blocked" });
    return provenance.blockedMessage;
  }

  agent.agentStatusText = `Opening ${url}`;
  agent.isLoading = true;
  agent.emit();
  const opened = await agent.navigateToUrl(url, { openInNewTab, signal });
  signal.throwIfAborted();
  if (!opened.ok) {
    agent.logActivity(action.tool, `Could not open ${url}: ${opened.error}`, { url, status: "failed" });
    return `❌ ${url} could not be opened: ${opened.error}`;
  }
  const page = await withPage(step, `✅ Opened ${agent.currentUrl}`);
  const recovery = await agent.autoRecoverFrom404IfDetected(url, signal);
  signal.throwIfAborted();
  if (recovery) {
    agent.logActivity(action.tool, `${url} was not found`, { url, status: "failed" });
    return recovery;
  }
  agent.logActivity(action.tool, `Opened ${agent.currentTitle || agent.currentUrl}`);
  if (URL.parse(agent.currentUrl)?.host.includes(jobberDomain)) void agent.speculativelyPrefetchNextRoutes(agent.currentUrl);
  return page;
}

export const goBack: ToolHandler = async (step) => {
  const { agent, action } = step;
  const page = agent.getActiveWebview();
  if (!page?.canGoBack()) return "⚠️ There is no page to go back to in this tab.";
  await page.goBack();
  await agent.waitForNetworkAndDomIdle();
  agent.logActivity(action.tool, `Went back to ${agent.currentTitle || agent.currentUrl}`);
  return withPage(step, `✅ Went back to ${agent.currentUrl}`);
};
