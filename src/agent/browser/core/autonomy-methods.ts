// Not built yet.
import { evaluateRegulatedDataPolicy } from "#common/guards/data-safety/regulated-data-policy.ts";
import type { AutonomyFields, AutonomyMethods } from "./autonomy-contract.ts";
import type { DockedBrowserAgent } from "./contract.ts";

export function createAutonomyFields(): AutonomyFields {
  return { autonomyGear: "autonomous_standard", memories: [], userObservationLog: [] };
}

export function makeAutonomyMethods(agent: DockedBrowserAgent): AutonomyMethods {
  return {
    setAutonomyGear: () => null,
    getEffectiveAutonomyGear: () => agent.autonomyGear,
    getActiveFullAutoLease: () => null,
    saveMemory: () => agent.memories,
    recordAuditChainReceipt: () => {},
    evaluateCurrentRegulatedState: () => evaluateRegulatedDataPolicy({}),
  };
}
