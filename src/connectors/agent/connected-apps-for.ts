import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";
import { isConnectorConnected } from "../catalogue/connections.ts";
import { findConnectorForTextOrUrl } from "../catalogue/matching.ts";
import { buildConnectedAppsPromptBlock } from "./connected-apps-prompt.ts";
import { buildPluginBlueprintPrompt } from "./plugin-blueprint.ts";

/** What the model is told of the owner's apps for a request. Who has connected none, and asks about none, needs no list. */
export function connectedAppsFor(request: string, currentUrl: string): string {
  const meant = findConnectorForTextOrUrl(request, currentUrl);
  const hasOwn = buildConnectorCatalog().some((connector) => connector.tier !== "zero_config" && isConnectorConnected(connector));
  const isMeantConnected = meant !== null && isConnectorConnected(meant);
  return [
    (hasOwn || isMeantConnected) && buildConnectedAppsPromptBlock(),
    meant && meant.tier !== "zero_config" && isMeantConnected && buildPluginBlueprintPrompt(meant),
  ].filter(Boolean).join("\n\n");
}
