import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";

/** The service whose tool a model calls by the name that the list of connected apps gives it; null for any other tool. */
export function serviceOfTool(name: string): { provider: string; action?: string } | null {
  const connector = buildConnectorCatalog().find(({ defaultTools, officialProviderId }) => officialProviderId !== undefined && defaultTools.includes(name));
  if (!connector?.officialProviderId) return null;
  // Connectors that the owner has made have a tool for each call.
  return { provider: connector.officialProviderId, ...(connector.tier === "custom_generated" && { action: name }) };
}
