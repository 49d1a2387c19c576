import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";
import { isConnectorConnected } from "../catalogue/connections.ts";
import { plainName } from "../official-api/find-service-call.ts";

/** A step whose tool is a call of a service, or named after one, as the call that it stands for; any other step as it is. */
export function asServiceCall(action: AgentAction): AgentAction {
  const { tool } = action;
  const catalogue = buildConnectorCatalog();
  const connected = catalogue.filter((some) => isConnectorConnected(some));
  // Two services can have a call of the same name, and only one be connected here.
  const connectors = [...new Set([...connected, ...catalogue])];
  const connector = connectors.find(({ defaultTools, officialProviderId }) => officialProviderId !== undefined && defaultTools.includes(tool));
  // Connectors that the owner has made have a tool for each call.
  if (connector) return { ...(connector.tier === "custom_generated" && { action: tool }), ...action, provider: connector.officialProviderId, tool: "call_official_api" };
  const provider = connectors.map(({ officialProviderId = "" }) => officialProviderId).find((id) => id && tool.toLowerCase().startsWith(`${id}_`));
  if (provider) return { action: tool.slice(provider.length + 1), ...action, provider, tool: "call_official_api" };
  const able = connected.filter((some) => hasCall(some.officialProviderId, tool));
  const [only] = able;
  return only && able.length === 1 ? { action: tool, ...action, provider: only.officialProviderId, tool: "call_official_api" } : action;
}

function hasCall(provider: string | undefined, name: string): boolean {
  return listAddonSchemas().some(({ addon_id: id, endpointsJson }) => id === provider && endpointsJson.some((call) => plainName(call.id) === plainName(name)));
}
