import { pickAddonEndpoint, pickAddonForIntent } from "#knowledge/addons/addon-picker.ts";
import { isExecutable, listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import type { AddonEndpoint, AddonSchema } from "#knowledge/addons/addon-types.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";
import { getConnectorScopes, isConnectorConnected } from "../catalogue/connections.ts";
import type { AppConnector } from "../catalogue/connector-types.ts";
import { describeCalls } from "./describe-calls.ts";
import { activeWorkspaceId } from "./workspace.ts";

export interface WantedCall {
  provider: string;
  action?: string | undefined;
  endpoint?: string | undefined;
  query?: string | undefined;
  workspaceId?: string | undefined;
}

export type FoundCall =
  | { schema: AddonSchema; endpoint: AddonEndpoint }
  /** Why it can't be made, for the model. */
  | { problem: string; isOnWebsite: boolean };

/** The call that is meant, as the studio knows it, where the owner lets the agent make it. */
export function findServiceCall(call: WantedCall): FoundCall {
  const { provider, workspaceId = activeWorkspaceId() } = call;
  const schema = findService(call);
  if (!schema) return { problem: `The studio knows no calls of "${provider}".`, isOnWebsite: true };
  const connector = buildConnectorCatalog().find(({ officialProviderId }) => officialProviderId === schema.addon_id);
  if (!connector || !isConnectorConnected(connector, workspaceId)) {
    return { problem: `${schema.name} isn't connected${whereElse(connector)}. The owner can paste a key in the Bot Market, under Connectors.`, isOnWebsite: true };
  }
  const endpoint = pickCall(schema, call);
  if (!endpoint) return { problem: `${schema.name} has no such call here. It has: ${describeCalls(schema)}`, isOnWebsite: false };
  const scope = endpoint.mutating ? "change" : "read";
  if (getConnectorScopes(connector, workspaceId)[scope] !== true) {
    return { problem: `The owner doesn't let you ${scope} anything at ${schema.name}. He can change that in the Bot Market, under Connectors.`, isOnWebsite: false };
  }
  return { schema, endpoint };
}

/** He has pasted a key, and may not know that each project has its own. */
function whereElse(connector: AppConnector | undefined): string {
  const projects = connector ? projectHub.getState().projects.filter(({ id }) => isConnectorConnected(connector, id)) : [];
  const names = projects.map(({ name }) => name);
  if (connector && isConnectorConnected(connector, "default")) names.push("chats without a project");
  return names.length > 0 ? ` here, only for ${names.join(" and ")}` : "";
}

function findService({ provider, query = "" }: WantedCall): AddonSchema | null {
  const wanted = provider.trim().toLowerCase();
  // The list that models read has its id and its name, and some write a mixture of both.
  const alike = listAddonSchemas().filter(({ addon_id: id, name }) => [id, name].map(plainName).includes(plainName(wanted)));
  const named = alike.find(({ addon_id: id }) => id === wanted) ?? (alike.length === 1 ? alike[0] : undefined);
  if (named) return isExecutable(named) ? named : null;
  return wanted ? null : pickAddonForIntent(query, "");
}

/** One that changes something has to be named by its id: a guess could do harm. */
function pickCall(schema: AddonSchema, { action = "", endpoint = "", query = "" }: WantedCall): AddonEndpoint | null {
  const { endpointsJson } = schema;
  const [wanted = ""] = [action, endpoint].map(plainName).filter(Boolean);
  const readings = endpointsJson.filter(({ mutating }) => !mutating);
  if (!wanted) return pickAddonEndpoint({ ...schema, endpointsJson: readings }, query);
  const isNear = ({ id }: AddonEndpoint) => plainName(id).includes(wanted) || wanted.includes(plainName(id));
  return endpointsJson.find(({ id }) => plainName(id) === wanted) ?? readings.find(isNear) ?? null;
}

/** Models write "getOrder" for "get_order", too. */
export function plainName(name: string): string {
  return name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, "");
}
