import { listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";
import { isConnectorConnected } from "../catalogue/connections.ts";
import type { AppConnector } from "../catalogue/connector-types.ts";
import { findConnectorForTextOrUrl } from "../catalogue/matching.ts";
import { buildConnectedAppsPromptBlock } from "./connected-apps-prompt.ts";
import { buildPluginBlueprintPrompt } from "./plugin-blueprint.ts";

/** What the model is told of the owner's apps for a request; "" where none of them can help. */
export function connectedAppsFor(request: string, currentUrl: string): string {
  const meant = findConnectorForTextOrUrl(request, currentUrl);
  return [
    mayNeedApps(request, currentUrl) && buildConnectedAppsPromptBlock(),
    meant && meant.tier !== "zero_config" && isConnectorConnected(meant) && buildPluginBlueprintPrompt(meant),
  ].filter(Boolean).join("\n\n");
}

/** Who has connected none of his own, and asks about nothing that an open service knows, needs no list. */
export function mayNeedApps(request: string, currentUrl = ""): boolean {
  const meant = findConnectorForTextOrUrl(request, currentUrl);
  if (meant && isConnectorConnected(meant)) return true;
  return buildConnectorCatalog().some((connector) => (connector.tier === "zero_config" ? isAbout(request, connector) : isConnectorConnected(connector)));
}

/** "weather", "cards" */
function isAbout(request: string, { officialProviderId }: AppConnector): boolean {
  const topic = listAddonSchemas().find(({ addon_id: id }) => id === officialProviderId)?.category;
  return topic !== undefined && topic !== "" && request.toLowerCase().includes(topic);
}
