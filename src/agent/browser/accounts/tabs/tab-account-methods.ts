// Not built yet.
import type { DockedBrowserAgent } from "../../core/contract.ts";
import type { TabAccountMethods } from "./tab-accounts-contract.ts";

export function makeTabAccountMethods(agent: DockedBrowserAgent): TabAccountMethods {
  return {
    preflightScanAllOpenTabs: async () => {},
    syncPassiveTabAccountSignals: () => {},
    getEffectiveTargetPartitionForUrl: () => ({
      ...agent.getWorkspacePartitionForActiveCompany(), expectedAccount: "", profileLabel: "",
    }),
    ensureIsolatedProfileTabForAccount: async () => ({ switched: false, message: "" }),
    openTabInIsolatedProfile: async () => "",
    dismissTabMismatch: () => {},
  };
}
