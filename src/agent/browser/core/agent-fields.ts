/*
 * Puts together the state that a browser agent starts with: each feature brings its own fields,
 * and those of the core are added here. The result holds data only, with no tab open, no page
 * loaded and the agent in control.
 */
import { createDirectorFields } from "../../director/director-fields.ts";
import { createBridgeFields } from "../../ide-bridge/bridge-fields.ts";
import { createRealChromeFields } from "../real-chrome/real-chrome-methods.ts";
import { createSessionMemoryFields } from "../session-memory/session-memory-methods.ts";
import { createSignInFields } from "../sign-in/sign-in-methods.ts";
import { createHeadlessFields } from "../snapshot/headless-methods.ts";
import { createSnapshotFields } from "../snapshot/snapshot-methods.ts";
import { newTaskTabs } from "../tabs/follow-task.ts";
import { createVaultFields } from "../vault/vault-methods.ts";
import { createVisionFields } from "../vision/vision-methods.ts";
import { createAutonomyFields } from "./autonomy-methods.ts";
import type { AgentFields } from "./contract.ts";

/**
 * The sets, maps and lists written out here are new at each call, so two agents never share them;
 * moved into a constant of the module, they would be.
 */
export function createAgentFields(): AgentFields {
  // Later keys win in a spread: a core field replaces a feature's field of the same name, and
  // among the features the later one does. `handedBackAt` starts at -Infinity, which lies before
  // every real time, whereas 0 would be a moment like others.
  return {
    ...createAutonomyFields(),
    ...createSnapshotFields(),
    ...createHeadlessFields(),
    ...createVisionFields(),
    ...createVaultFields(),
    ...createSignInFields(),
    ...createRealChromeFields(),
    ...createSessionMemoryFields(),
    ...createBridgeFields(),
    ...createDirectorFields(),
    viewMode: "closed",
    lastDockedViewMode: "compact",
    tabs: [],
    activeTabId: "",
    ownersTabId: "",
    shownTabs: new Set(),
    taskTabs: newTaskTabs(),
    companionVideoTabId: "",
    currentUrl: "",
    currentTitle: "",
    isLoading: false,
    tabWebviews: new Map(),
    pageDialogs: new Map(),
    embeddedChallengeByTabId: new Map(),

    activeActionAbortController: null,
    isAgentActing: false,
    agentStatusText: "",
    agentCursorOverlay: null,
    pendingApproval: null,
    looksUnderWay: 0,

    known404Urls: new Set(),
    known404Fallbacks: new Map(),
    discoveredPageHrefs: new Set(),
    lastKnownValidUrlByTab: new Map(),
    lastSnapshotWas404: false,

    controlMode: "agent",
    handedBackAt: -Infinity,
    isStepHeld: false,
    safeMode: false,
    activityLog: [],
    activeProjectPath: "",
    recentConsoleErrors: [],
  };
}
