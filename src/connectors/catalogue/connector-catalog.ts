/*
 * Puts together the list of apps that can be connected, from the owner's own connectors, the
 * curated ones, the official providers and the universal bridges. Providers and bridges are first
 * brought into the AppConnector shape, then mergeLists drops repeated ids. The merged built-in
 * part is made once and reused, while the owner's connectors are read anew on each call. Lookups
 * that take the first match therefore meet his own before the built-in ones.
 */
import { isExecutable, listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import type { AppConnector, ConnectorHubEntry, OfficialApiProvider } from "./connector-types.ts";
import { curatedConnectors, universalBridges, websiteTools } from "./curated-connectors.ts";
import { customConnectors } from "./custom-connectors.ts";
import { usualScopes } from "./default-scopes.ts";
import { officialApiProviders } from "./official-providers.ts";
import { getConnectorSubtitle } from "./subtitles.ts";

/** Whether the agent asks it directly, without its website. */
export function hasCalls({ officialProviderId }: AppConnector): boolean {
  return listAddonSchemas().some((schema) => schema.addon_id === officialProviderId && isExecutable(schema));
}

/**
 * A provider category that isn't listed here ends up under "storage_productivity" in asConnector.
 */
const hubCategoryOf: Readonly<Partial<Record<OfficialApiProvider["category"], string>>> = {
  business_crm: "field_service_crm", ecommerce_tcg: "ecommerce_tcg", developer_cloud: "devtools_databases",
};

/**
 * Stays undefined until the first call of buildConnectorCatalog.
 */
let builtIn: readonly AppConnector[] | undefined;

/** Every app and service that the owner can connect, his own ones first. */
export function buildConnectorCatalog(): readonly AppConnector[] {
  builtIn ??= mergeLists();
  return [...customConnectors.getState(), ...builtIn];
}

/** The same for the hub's cards. */
export function listConnectorsForHub(): ConnectorHubEntry[] {
  return buildConnectorCatalog().map((connector) => ({
    ...connector,
    grokSubtitle: getConnectorSubtitle(connector),
    agentTools: connector.defaultTools.map((toolName) => ({
      toolName, description: `${connector.name} official API action (${toolName})`, parametersSchema: { payloadJson: "string" },
    })),
  }));
}

/** Of those with the same id, the first counts. */
function mergeLists(): AppConnector[] {
  // These entries carry no officialProviderId, so asServiceCall doesn't match their tools to a
  // service.
  const bridges = universalBridges.flatMap(({ category, icon, entries }) => entries.map(([id, name, shortDescription]): AppConnector => ({
    id, name, category, icon, shortDescription, tier: "universal_bridge", authType: "api_key", secretLabel: `${name} API Key / OAuth Token / Webhook URL`,
    placeholder: `Paste ${name} API key, Bearer token, or Webhook URL...`, docsUrl: `https://www.google.com/search?q=${encodeURIComponent(`${name} Official API Documentation`)}`,
    // The agent works on their websites: no other tool would do anything.
    defaultTools: websiteTools, scopes: usualScopes,
  })));
  const byId = new Map<string, AppConnector>();
  for (const connector of [...curatedConnectors, ...officialApiProviders.map(asConnector), ...bridges]) {
    // The order of the lists decides: if a curated connector and a provider share an id, the
    // curated one stays and the provider's entry is dropped whole, not merged.
    if (!byId.has(connector.id)) byId.set(connector.id, connector);
  }
  return [...byId.values()];
}

/**
 * The id serves as provider id too, which sends the key through the official API's storage. For
 * "square" the tools are "square_query" and "square_stage_action", names that asServiceCall finds
 * in defaultTools and turns into calls of that provider. The "zero_config" tier makes
 * isConnectorConnected answer true without a key.
 */
function asConnector({ id, name, icon, secretLabel, placeholder, docsUrl, description, category, zeroConfigPublic }: OfficialApiProvider): AppConnector {
  return {
    id, officialProviderId: id, name, icon, secretLabel, placeholder, docsUrl, shortDescription: description, category: hubCategoryOf[category] ?? "storage_productivity",
    tier: zeroConfigPublic ? "zero_config" : "flagship", authType: zeroConfigPublic ? "zero_config" : "api_key",
    defaultTools: [`${id}_query`, `${id}_stage_action`], scopes: usualScopes,
  };
}
