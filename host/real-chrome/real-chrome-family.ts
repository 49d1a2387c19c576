import type { RealChromeOperations } from "#common/operations/real-chrome-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import type { RealChrome } from "./real-chrome.ts";

const closed = { ok: false, error: "Real Chrome has no open window." } as const;

export function realChromeFamily(chrome: RealChrome): OperationFamily {
  const operations: RealChromeOperations = {
    listRealChromeTabs: async () => chrome.describe(),
    openRealChromeTab: (request) => chrome.open(request),
    activateRealChromeTab: (tab) => chrome.activate(tab),
    closeRealChromeTab: (tab) => chrome.closeTab(tab),
    navigateRealChrome: (request) => chrome.navigate(request),
    closeRealChrome: (request) => chrome.close(request.closeAll ? undefined : request.profileKey),
    execInRealChrome: async (script, options) => chrome.activeTab?.runScript(script, options) ?? { error: closed.error },
    chromeTrustedInput: async (input) => chrome.activeTab?.perform(input) ?? closed,
    chromeInput: async (event) => chrome.activeTab?.dispatch(event),
    chromeCancelInput: async () => ({ cancelled: chrome.cancelInput() }),
    chromeHistory: async ({ step }) => chrome.activeTab?.travel(step) ?? closed,
    chromeWaitNetworkIdle: async ({ timeoutMs, quietWindowMs }) =>
      chrome.activeTab?.hands.waitNetworkIdle(timeoutMs, quietWindowMs) ?? { idle: true },
    toggleBrowserDevTools: async () => chrome.activeTab?.toggleDevTools() ?? { ok: false, opened: false, target: "" },
    captureRealChromeScreenshot: async ({ format }) => chrome.activeTab?.capture(format) ?? closed,
  };
  return () => (chrome.isAvailable ? operations : {});
}
