/*
 * Binds one window of the studio to the shared Chrome object and gives back the operations that
 * this window may call. Those for the list of tabs go to the Chrome object together with the
 * window's id. Those for a page go to the tab that is in front for this window, or get a fixed
 * answer when there is none.
 */
import type { RealChromeOperations } from "#common/operations/real-chrome-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import type { RealChrome } from "./real-chrome.ts";

const closed = { ok: false, error: "Real Chrome has no open window." } as const;

export function realChromeFamily(chrome: RealChrome): OperationFamily {
  return ({ id }) => (chrome.isAvailable ? operationsIn(chrome, id) : {});
}

function operationsIn(chrome: RealChrome, windowId: string): RealChromeOperations {
  // Asked anew at each call, for a popup or a closed tab may have changed the front since the last
  // one.
  const front = () => chrome.frontTabIn(windowId);
  return {
    listRealChromeTabs: async () => chrome.describe({ ok: true }, windowId),
    openRealChromeTab: (request) => chrome.open(request, windowId),
    activateRealChromeTab: (tab) => chrome.activate(tab, windowId),
    closeRealChromeTab: (tab) => chrome.closeTab(tab, windowId),
    navigateRealChrome: (request) => chrome.navigate(request, windowId),
    // `closeAll` wins over a given profile, since `undefined` means every profile to `close`.
    closeRealChrome: (request) => chrome.close(request.closeAll ? undefined : request.profileKey),
    execInRealChrome: async (script, options) => front()?.runScript(script, options) ?? { error: closed.error },
    chromeTrustedInput: async (input) => front()?.perform(input, windowId) ?? closed,
    chromeInput: async (event) => front()?.dispatch(event, windowId),
    chromeCancelInput: async () => ({ cancelled: chrome.cancelInput(windowId) }),
    chromeHistory: async ({ step }) => front()?.travel(step) ?? closed,
    // Without a tab nothing can be loading, so the wait ends at once as idle.
    chromeWaitNetworkIdle: async ({ timeoutMs, quietWindowMs }) => front()?.hands.waitNetworkIdle(timeoutMs, quietWindowMs) ?? { idle: true },
    toggleBrowserDevTools: async () => front()?.toggleDevTools() ?? { ok: false, opened: false, target: "" },
    captureRealChromeScreenshot: async ({ format }) => front()?.capture(format) ?? closed,
  };
}
