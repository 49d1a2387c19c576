import { projectAtWork } from "#agent/task/take-task-facts.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { titleOnly } from "#conversation/limits/word-origins.ts";
import { getLastRecordedUserPrompt, getPinnedGoal, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { runningAppOf } from "#workbench/card-context/running-apps.ts";
import { isProjectOpen } from "../accounts/active-workspace.ts";
import { entriesOfCompany } from "../core/activity-log.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { isSignInRefused } from "../sign-in/refused-sign-ins.ts";
import { composeBrowserStateContext } from "./browser-state-context.ts";
import type { ContextMethods } from "./context-contract.ts";
import { recentSecurityLines } from "./security-lines.ts";
import { toggleDevToolsPanel } from "./toggle-devtools.ts";

export function makeContextMethods(agent: DockedBrowserAgent): ContextMethods {
  return {
    getDynamicBrowserStateContext({ isContinuationStep = false, directorQaEnabled = false, notes = [] } = {}) {
      const sessionId = getTurnSessionId();
      // Only the owner's own words: whatever they name may be opened.
      agent.recordUserPromptUrls(getLastRecordedUserPrompt(sessionId), getPinnedGoal(sessionId) || undefined);
      // Pages choose their titles.
      for (const { url, title } of agent.tabs) if (title && /^https?:/i.test(url)) noteOutsideWords(sessionId, url + titleOnly, title);
      agent.taskTabs.listed = agent.tabs.map(({ id }) => id);
      const identityLock = agent.getActiveProjectIdentityLock();
      return composeBrowserStateContext({
        isContinuationStep,
        identityLock: { ...identityLock, ...(!isProjectOpen(agent) && { projectName: "" }) },
        tabs: agent.tabs,
        activeTabId: agent.activeTabId,
        currentUrl: agent.currentUrl,
        currentTitle: agent.currentTitle,
        controlMode: agent.controlMode,
        safeMode: agent.isSafeModeInForce(sessionId),
        vaultEntries: agent.vaultEntries,
        isSignInRefused: isSignInRefused(agent, agent.currentUrl),
        notes,
        projectInfo: agent.projectInfo ?? projectAtWork() ?? null,
        runningApp: runningAppOf(projectAtWork()?.path),
        recentSecurityTelemetry: recentSecurityLines(entriesOfCompany(agent.activityLog, identityLock.companyEntityId), Date.now()),
        directorQaEnabled,
      });
    },

    toggleDevToolsPanel: () => toggleDevToolsPanel(agent),
  };
}
