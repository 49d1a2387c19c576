import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";

/** The service whose tool a model calls by the name that the list of connected apps gives it; null for any other tool. */
export function serviceOfTool(name: string): string | null {
  if (!name.includes("_")) return null;
  const connector = buildConnectorCatalog().find(({ defaultTools, officialProviderId }) => officialProviderId !== undefined && defaultTools.includes(name));
  return connector?.officialProviderId ?? null;
}
