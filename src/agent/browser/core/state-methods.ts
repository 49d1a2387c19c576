import { createId } from "#common/ids.ts";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { observable } from "#platform/state/observable.ts";
import { activityLog, addLogEntry } from "./activity-log.ts";
import type { AgentStateSnapshot, DockedBrowserAgent, StateMethods } from "./contract.ts";

export function makeStateMethods(agent: DockedBrowserAgent): StateMethods {
  let shown: ReturnType<typeof observable<AgentStateSnapshot>> | undefined;
  // Made with the first use, when the agent has all its methods.
  const state = () => (shown ??= observable(snapshotOf(agent)));

  return {
    getState: () => state().getState(),
    subscribe: (listener) => state().subscribe(listener),
    emit: () => state().update(snapshotOf(agent)),

    applySettings({ autonomyGear }) {
      if (agent.autonomyGear === autonomyGear) return;
      agent.autonomyGear = autonomyGear;
      agent.safeMode = autonomyGear === "guarded";
      agent.emit();
    },

    logActivity(actionType, summary, { url = agent.currentUrl, details, status = "completed" } = {}) {
      // The log is stored in the clear.
      const clean = (text: string) => scrubSensitiveText(text).scrubbedText;
      const entry = { id: createId("act", 4), timestamp: Date.now(), actionType, summary: clean(summary), url, status };
      addLogEntry({ ...entry, ...(details && { details: clean(details) }) });
      agent.activityLog = activityLog.getState();
      agent.emit();
    },

    setActiveProjectPath(path) {
      agent.activeProjectPath = path;
      agent.emit();
    },

    clearConsoleErrors() {
      agent.recentConsoleErrors = [];
      agent.emit();
    },
  };
}

function snapshotOf(agent: DockedBrowserAgent): AgentStateSnapshot {
  const { companyEntityId, partition } = agent.getWorkspacePartitionForActiveCompany();
  return {
    viewMode: agent.viewMode,
    lastDockedViewMode: agent.lastDockedViewMode,
    tabs: agent.tabs,
    activeTabId: agent.activeTabId,
    currentUrl: agent.currentUrl,
    currentTitle: agent.currentTitle,
    isLoading: agent.isLoading,
    isAgentActing: agent.isAgentActing,
    agentStatusText: agent.agentStatusText,
    agentCursorOverlay: agent.agentCursorOverlay,
    pendingApproval: agent.pendingApproval,
    controlMode: agent.controlMode,
    safeMode: agent.safeMode,
    autonomyGear: agent.autonomyGear,
    activityLog: agent.activityLog,
    activeProjectPath: agent.activeProjectPath,
    recentConsoleErrors: agent.recentConsoleErrors,
    activeCompanyEntityId: companyEntityId,
    activePartition: partition,
  };
}
