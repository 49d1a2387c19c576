// Not built yet.
import type { SessionMemoryFields, SessionMemoryMethods } from "./session-memory-contract.ts";

export function createSessionMemoryFields(): SessionMemoryFields {
  return {
    lastUserPromptText: "",
    activeSessionPinnedRequirements: [],
    watchedVideoKeys: new Set(),
    watchedVideoLabels: new Set(),
    watchedVideoDetails: new Map(),
    sessionObservedTextChunks: [],
    sessionVisitedUrls: new Set(),
    keyFormWriteReceipts: [],
    keyFormSaveReceipts: [],
    keySilentSaveHoldUsed: false,
    lastKeyBlockReason: "",
    currentVisibleAlerts: [],
    currentVisibleFullPageText: "",
    currentVisibleSectionHint: "",
  };
}

/** `recordUserPromptUrls` still stands with the navigation guards. */
export function makeSessionMemoryMethods(): Omit<SessionMemoryMethods, "recordUserPromptUrls"> {
  return {
    setSessionPinnedRequirements: () => {},
    refreshScopeLockFromUserPrompt: () => {},
    loadPersistedWatchedVideos: () => {},
    persistWatchedVideos: () => {},
    extractCanonicalVideoKey: () => "",
    recordSessionObservedText: () => {},
    recordSessionVisitedUrl: () => {},
    resetTaskLoopGuards: () => {},
    validateFinishTaskClaim: () => ({ allowed: true, reason: "", silentSaveHoldIssued: false }),
    recordUserDemonstratedStep: () => {},
    attemptUniversalPlaybookStepHeal: async () => ({ staged: false, promoted: false, escalateToCloudTeacher: false }),
    maybeDraftColdAddonCandidate: () => {},
  };
}
