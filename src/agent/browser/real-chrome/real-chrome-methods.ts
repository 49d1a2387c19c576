// Not built yet.
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { RealChromeFields, RealChromeMethods } from "./real-chrome-contract.ts";

export function createRealChromeFields(): RealChromeFields {
  return {
    realChromeRunning: false,
    realChromeTabs: [],
    realChromeActiveTargetId: "",
    realChromeActiveProfileEmail: "",
    realChromeWindowCount: 0,
    chromeReturnDockedTabState: null,
    lastChromeAccountEmail: "",
    accountEmailByPartition: new Map(),
    lastChromeErrorState: null,
    lastChromeViewportSize: null,
    turnPinnedBrowserSurface: null,
  };
}

export function makeRealChromeMethods(agent: DockedBrowserAgent): RealChromeMethods {
  return {
    rememberChromeAccountForTab: () => {},
    resolvePreferredChromeAccountEmail: () => "",
    captureDockedTabSnapshotBeforeChrome: () => {},
    restorePreservedDockedStateAfterChromeExit: () => {},
    escalateToRealChromeSession: async () => null,
    focusRealChromeTarget: async () => false,
    openRealChromeTab: async () => false,
    activateRealChromeTab: async () => false,
    closeRealChromeTab: async () => false,
    closeRealChromeWindow: async () => {},
    navigateInRealChrome: async () => ({ ok: false, error: "Real Chrome can't be driven yet." }),
    hasOpenRealChromeTabForTarget: () => false,
    maybeReturnFromChromeToDockedForTarget: async () => ({ returnedFromChrome: false, preservedUrlAlreadyAtTarget: false }),
    markChromeErrorDetected: () => {},
    detachToDockedKeepingRealChrome: async () => {},
    setTurnPinnedBrowserSurface: (surface) => void (agent.turnPinnedBrowserSurface = surface),
  };
}
