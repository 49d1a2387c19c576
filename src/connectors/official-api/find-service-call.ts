import { siteNamed } from "#common/net/address.ts";
import { nameToken } from "#common/text/name-token.ts";
import { pickAddonEndpoint, pickAddonForIntent } from "#knowledge/addons/addon-picker.ts";
import { isExecutable, listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import type { AddonEndpoint, AddonSchema } from "#knowledge/addons/addon-types.ts";
import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";
import { connectedElsewhere } from "../catalogue/connected-elsewhere.ts";
import { getConnectorScopes, isConnectorConnected } from "../catalogue/connections.ts";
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
    const elsewhere = connector ? connectedElsewhere(connector) : "";
    return { problem: `${schema.name} isn't connected${elsewhere && ` here, only for ${elsewhere}`}. The owner can paste a key in the Bot Market, under Connectors.`, isOnWebsite: true };
  }
  const endpoint = pickCall(schema, call);
  if (!endpoint) return { problem: `${schema.name} has no such call here. It has: ${describeCalls(schema)}`, isOnWebsite: false };
  const scope = endpoint.mutating ? "change" : "read";
  if (getConnectorScopes(connector, workspaceId)[scope] !== true) {
    return { problem: `The owner doesn't let you ${scope} anything at ${schema.name}. He can change that in the Bot Market, under Connectors.`, isOnWebsite: false };
  }
  return { schema, endpoint };
}

function findService({ provider, query = "" }: WantedCall): AddonSchema | null {
  const wanted = provider.trim().toLowerCase();
  // The list that models read has its id and its name, and some write a mixture of both, "Stripe API" or "stripe.com".
  const called = nameToken(wanted.replace(/\s+api$/, ""));
  const site = /[./]/.test(wanted) ? siteNamed(wanted) : "";
  const alike = listAddonSchemas().filter(({ addon_id: id, name, domain }) => [id, name].map(nameToken).includes(called) || (domain && `.${site}`.endsWith(`.${domain}`)));
  const named = alike.find(({ addon_id: id }) => id === wanted) ?? (alike.length === 1 ? alike[0] : undefined);
  if (named) return isExecutable(named) ? named : null;
  return wanted ? null : pickAddonForIntent(query, "");
}

/** One that changes something has to be named by its id: a guess could do harm. */
function pickCall(schema: AddonSchema, { action = "", endpoint = "", query = "" }: WantedCall): AddonEndpoint | null {
  const { endpointsJson } = schema;
  const [wanted = ""] = [action, endpoint].map(nameToken).filter(Boolean);
  const readings = endpointsJson.filter(({ mutating }) => !mutating);
  if (!wanted) return pickAddonEndpoint({ ...schema, endpointsJson: readings }, query);
  const meant = partsOf(action.trim() || endpoint);
  const isNear = ({ id }: AddonEndpoint) => holds(partsOf(id), meant) || holds(meant, partsOf(id));
  return endpointsJson.find(({ id }) => nameToken(id) === wanted) ?? readings.find(isNear) ?? null;
}

/** "listPayments": "list", "payments". */
function partsOf(name: string): string[] {
  return name.replace(/(?<=\p{Ll})(?=\p{Lu})/gu, " ").toLowerCase().split(/[^\p{L}\p{N}]+/u).filter(Boolean);
}

/** "pay" is no "list_payments", and must not be told as done by it. */
function holds(all: readonly string[], some: readonly string[]): boolean {
  return some.length > 0 && some.every((part) => all.includes(part) || all.includes(`${part}s`));
}
