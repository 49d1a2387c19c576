import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { getLastRecordedUserPrompt, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import type { AgentTab, DockedBrowserAgent, PageMethods } from "../core/contract.ts";

export function makeContextMethods(agent: DockedBrowserAgent): Pick<PageMethods, "getDynamicBrowserStateContext"> {
  return {
    getDynamicBrowserStateContext() {
      // Not the hint: it may hold what the model itself has said.
      agent.recordUserPromptUrls(getLastRecordedUserPrompt(getTurnSessionId()));
      const { companyName } = agent.getWorkspacePartitionForActiveCompany();
      const projectName = agent.getActiveProjectIdentityLock()?.projectName;
      const page = agent.currentUrl ? `${escapeOutsideText(agent.currentTitle)} (${agent.currentUrl})` : "none is open";
      const lines = [
        "=== BROWSER ===",
        `Company: ${companyName}${projectName ? ` | Project: ${projectName}` : ""}`,
        `Current page: ${page}`,
        agent.controlMode === "user" && "The owner has control of the browser: your browser steps wait until it is handed back.",
        agent.safeMode && "Safe mode is on: the owner approves every click, every typing and every login.",
        formatOpenTabsSummary(agent.tabs, agent.activeTabId),
      ];
      return lines.filter(Boolean).join("\n");
    },
  };
}

function formatOpenTabsSummary(tabs: readonly AgentTab[], activeTabId: string): string {
  if (tabs.length === 0) return "";
  const parts = tabs.map((tab, index) => {
    const { id, url, title, partition, profileLabel, signedInAccount, expectedAccount, userProtected } = tab;
    const marks = [
      partition && `[Partition: ${partition}]`,
      profileLabel && `[Profile: ${profileLabel}]`,
      signedInAccount && `[Signed-In: ${signedInAccount}]`,
      expectedAccount && `[Expected: ${expectedAccount}]`,
      userProtected && "[🖐️ User-Protected]",
    ];
    const name = `Tab ${index + 1}${id === activeTabId ? " [ACTIVE]" : ""} (${id}): "${escapeOutsideText(title || "Tab")}" ${url}`;
    return [name, ...marks.filter(Boolean)].join(" ");
  });
  return `[🗂️ OPEN BROWSER TABS (${tabs.length}) — Check every tab URL & Signed-In account BEFORE calling switch_tab/open_tab; never touch [🖐️ User-Protected] tabs!]: ${parts.join(" | ")}`;
}
