import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";

/** A step with a tool that the list of connected apps names, as the call that it stands for; any other step as it is. */
export function asServiceCall(action: AgentAction): AgentAction {
  const connector = buildConnectorCatalog().find(({ defaultTools, officialProviderId }) => officialProviderId !== undefined && defaultTools.includes(action.tool));
  if (!connector) return action;
  // Connectors that the owner has made have a tool for each call.
  return { ...(connector.tier === "custom_generated" && { action: action.tool }), ...action, provider: connector.officialProviderId, tool: "call_official_api" };
}
