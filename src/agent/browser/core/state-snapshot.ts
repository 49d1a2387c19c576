/*
 * Turns the agent's live fields into one plain object for those who show its state. Each call
 * reads the fields anew and asks the agent for what has to be worked out, such as the company, the
 * regulated state and the gear in force. Memories and vault entries are narrowed to the active
 * company through `sameInputs`, so their lists keep their identity between calls.
 */
import { mayUseEntry } from "#common/vault/entry-choice.ts";
import { isOfCompany } from "./agent-memories.ts";
import type { AgentFields, AgentStateSnapshot, DockedBrowserAgent } from "./contract.ts";
import { sameInputs } from "./same-inputs.ts";

/** Gives what reads the agent's state. The lists that it filters stay the same objects while nothing in them changes. */
export function makeSnapshot(agent: DockedBrowserAgent): () => AgentStateSnapshot {
  // Compares the list by identity, not by content. Whoever adds a memory has to put a new array
  // into `agent.memories`: after a push into the old one, the filtered list would stay as it was.
  const memoriesOf = sameInputs((memories: AgentFields["memories"], company: string) => {
    return memories.filter((memory) => isOfCompany(memory, company));
  });
  // Has its own store, so a change of the memories doesn't renew this list. Only the last result
  // is kept: going from company A to B and back to A filters three times.
  const vaultEntriesOf = sameInputs((entries: AgentFields["vaultEntries"], company: string) => {
    return entries.filter((entry) => mayUseEntry(entry, company));
  });

  // The outer object is new at each call, even if nothing has changed. Only the lists in it can be
  // compared by identity.
  return () => {
    // Read once for the whole snapshot, so the partition, the memories and the vault entries all
    // belong to the same company.
    const { companyEntityId, partition } = agent.getWorkspacePartitionForActiveCompany();
    const { isRegulatedDataActive, reasons } = agent.evaluateCurrentRegulatedState();
    return {
      viewMode: agent.viewMode,
      lastDockedViewMode: agent.lastDockedViewMode,
      tabs: agent.tabs,
      activeTabId: agent.activeTabId,
      ownersTabId: agent.ownersTabId,
      currentUrl: agent.currentUrl,
      currentTitle: agent.currentTitle,
      isLoading: agent.isLoading,
      isAgentActing: agent.isAgentActing,
      agentStatusText: agent.agentStatusText,
      agentCursorOverlay: agent.agentCursorOverlay,
      elementBoundingBoxes: agent.lastElementBoundingBoxes,
      pendingApproval: agent.pendingApproval,
      controlMode: agent.controlMode,
      isStepHeld: agent.isStepHeld,
      userObservationLog: agent.userObservationLog,
      safeMode: agent.isSafeModeInForce(),
      autonomyGear: agent.getEffectiveAutonomyGear(),
      fullAutoLease: agent.getActiveFullAutoLease(),
      browserLaunchMode: agent.browserLaunchMode,
      realChromeRunning: agent.realChromeRunning,
      realChromeTabs: agent.realChromeTabs,
      realChromeActiveTargetId: agent.realChromeActiveTargetId,
      realChromeActiveProfileEmail: agent.realChromeActiveProfileEmail,
      realChromeWindowCount: agent.realChromeWindowCount,
      activeCompanyEntityId: companyEntityId,
      activePartition: partition,
      isRegulatedTaxPayrollMode: isRegulatedDataActive,
      regulatedModeReasons: reasons,
      memories: memoriesOf(agent.memories, companyEntityId),
      vaultEntries: vaultEntriesOf(agent.vaultEntries, companyEntityId),
      activityLog: agent.activityLog,
      projectInfo: agent.projectInfo,
      bridgeMessages: agent.bridgeMessages,
      bridgePrograms: agent.bridgePrograms,
      bridgeLocalUrl: agent.bridgeLocalUrl,
      bridgeFilePath: agent.bridgeFilePath,
      tunnelUrl: agent.tunnelUrl,
      remoteBridgeUrl: agent.remoteBridgeUrl,
      appTunnelActive: agent.appTunnelActive,
      appTunnelUrl: agent.appTunnelUrl,
      activeProjectPath: agent.activeProjectPath,
      recentConsoleErrors: agent.recentConsoleErrors,
      webcamActive: agent.webcamActive,
      lastWebcamSnapshotUrl: agent.lastWebcamSnapshotUrl,
    };
  };
}
