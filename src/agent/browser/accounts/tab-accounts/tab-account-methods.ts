import type { DockedBrowserAgent } from "../../core/contract.ts";
import { makeIsolatedProfileMethods } from "./isolated-profiles.ts";
import { makeTabScanMethods } from "./scan-tabs.ts";
import { makeAccountSync } from "./sync-account-signals.ts";
import type { TabAccountMethods } from "./tab-accounts-contract.ts";
import { makeTargetPartition } from "./target-partition.ts";

export function makeTabAccountMethods(agent: DockedBrowserAgent): TabAccountMethods {
  return {
    ...makeTabScanMethods(agent),
    ...makeAccountSync(agent),
    ...makeTargetPartition(agent),
    ...makeIsolatedProfileMethods(agent),
  };
}
