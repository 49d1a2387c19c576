import type { AgentFields } from "./contract.ts";

export function createAgentFields(): AgentFields {
  return {
    viewMode: "closed",
    lastDockedViewMode: "compact",
    tabs: [],
    activeTabId: "",
    currentUrl: "",
    currentTitle: "",
    isLoading: false,
    tabWebviews: new Map(),
    pageDialogs: new Map(),

    activeExecutionToken: 0,
    activeActionAbortController: null,
    isAgentActing: false,
    agentStatusText: "",
    agentCursorOverlay: null,
    pendingApproval: null,

    lastSnapshotFingerprints: new Map(),
    lastElementNumber: 0,

    known404Urls: new Set(),
    known404Fallbacks: new Map(),
    discoveredPageHrefs: new Set(),
    lastKnownValidUrlByTab: new Map(),
    lastSnapshotWas404: false,
    vaultEntries: [],

    controlMode: "agent",
    safeMode: false,
    autonomyGear: "autonomous_standard",
    activityLog: [],
    lastUserPromptText: "",
    projectInfo: null,
    activeProjectPath: "",
    recentConsoleErrors: [],
  };
}
