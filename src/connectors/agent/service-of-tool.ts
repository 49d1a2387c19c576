import { isRecord } from "#common/is-record.ts";
import { nameToken } from "#common/text/name-token.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";
import { isConnectorConnected } from "../catalogue/connections.ts";
import { jobberBackup, siteOfPluginTool } from "../exports/plugin-tools.ts";

/** A step whose tool is a call of a service, or named after one, as the call that it stands for; any other step as it is. */
export function asServiceCall(action: AgentAction): AgentAction {
  const { tool } = action;
  if (tool === "execute_plugin_tool") return asPluginTool(action);
  if (tool === "cloudflare_manage_dns_and_tunnel") return { ...action, provider: "cloudflare_dns", tool: "call_official_api" };
  const catalogue = buildConnectorCatalog();
  const connected = catalogue.filter((some) => isConnectorConnected(some));
  // Two services can have a call of the same name, and only one be connected here.
  const connectors = [...new Set([...connected, ...catalogue])];
  const connector = connectors.find(({ defaultTools, officialProviderId }) => officialProviderId !== undefined && defaultTools.includes(tool));
  // Connectors that the owner has made have a tool for each call.
  if (connector) return { ...(connector.tier === "custom_generated" && { action: tool }), ...action, provider: connector.officialProviderId, tool: "call_official_api" };
  const providers = connectors.map(({ officialProviderId = "" }) => officialProviderId).filter(Boolean);
  const provider = providers.find((id) => tool.toLowerCase().startsWith(id) && /^[_.]/.test(tool.slice(id.length)));
  if (provider) return { action: tool.slice(provider.length + 1), ...action, provider, tool: "call_official_api" };
  const service = providers.find((id) => nameToken(id) === nameToken(tool));
  if (service && actionText(action, "action", "endpoint", "query")) return { ...action, provider: service, tool: "call_official_api" };
  const able = connected.filter((some) => hasCall(some.officialProviderId, tool));
  const [only] = able;
  return only && able.length === 1 ? { action: tool, ...action, provider: only.officialProviderId, tool: "call_official_api" } : action;
}

const naming = new Set(["tool", "command", "toolName", "action", "siteName", "pluginId", "provider", "args"]);

/** Models know the tools of services by that one, too, with a name and its parameters as parameters. */
function asPluginTool(step: AgentAction): AgentAction {
  const parameters = Object.fromEntries(Object.entries(step).filter(([name]) => !naming.has(name)));
  const { args } = step;
  const plugin = actionText(step, "siteName", "pluginId", "provider").toLowerCase();
  const named = actionText(step, "command", "toolName", "action") || (!plugin || plugin === "jobber" ? jobberBackup : "");
  if (siteOfPluginTool(named)) return { ...parameters, ...(isRecord(args) && args), tool: named };
  const call = { ...parameters, ...(args !== undefined && { payload: args }) };
  if (!plugin) return asServiceCall({ ...call, tool: named });
  return { ...call, provider: plugin, action: named.startsWith(`${plugin}_`) ? named.slice(plugin.length + 1) : named, tool: "call_official_api" };
}

function hasCall(provider: string | undefined, name: string): boolean {
  return listAddonSchemas().some(({ addon_id: id, endpointsJson }) => id === provider && endpointsJson.some((call) => nameToken(call.id) === nameToken(name)));
}
