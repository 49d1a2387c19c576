import { listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";
import { connectedElsewhere } from "../catalogue/connected-elsewhere.ts";
import { isConnectorConnected } from "../catalogue/connections.ts";
import type { AppConnector } from "../catalogue/connector-types.ts";
import { findConnectorForTextOrUrl } from "../catalogue/matching.ts";
import { chooseApiFirstOrBrowser } from "./api-first.ts";
import { buildConnectedAppsPromptBlock } from "./connected-apps-prompt.ts";
import { buildPluginBlueprintPrompt, offerExport } from "./plugin-blueprint.ts";

/** What the model is told of the owner's apps for a request; "" where none of them can help. */
export function connectedAppsFor(request: string, currentUrl: string, isContinuation = false): string {
  const meant = findConnectorForTextOrUrl(request, currentUrl);
  return [
    buildConnectedAppsPromptBlock((connector) => mayHelp(connector, request, meant)),
    meant && tellElsewhere(meant),
    !isContinuation && meant && apiFirst(meant, request, currentUrl),
    !isContinuation && meant && meant.tier !== "zero_config" && !isOnlyAsked(meant) && (isConnectorConnected(meant) ? buildPluginBlueprintPrompt(meant) : offerExport(meant)),
  ].filter(Boolean).join("\n\n");
}

/** He has connected it, and would be told that there is no such app. */
function tellElsewhere(connector: AppConnector): string {
  const elsewhere = isConnectorConnected(connector) ? "" : connectedElsewhere(connector);
  return elsewhere && `${connector.name} is connected only for ${elsewhere}, and not here. The owner can connect it here as well: Bot Market, Connectors.`;
}

/** Of an app that the owner has added with its API document, the studio knows no website to work on. */
function isOnlyAsked({ tier, oauthPortalUrl, officialProviderId }: AppConnector): boolean {
  return tier === "custom_generated" && !oauthPortalUrl && officialProviderId !== undefined;
}

/** A call takes less time than a website, and can't be misread. */
function apiFirst(connector: AppConnector, userPrompt: string, currentUrl: string): string | null {
  const service = listAddonSchemas().find(({ addon_id: id }) => id === connector.officialProviderId);
  const { mode, addonId, preferredAction } = chooseApiFirstOrBrowser({
    executableAddonId: service?.addon_id, executableEndpoints: service?.endpointsJson ?? [], hasVaultCredential: isConnectorConnected(connector), userPrompt, currentUrl,
  });
  const call = JSON.stringify({ tool: "call_official_api", provider: addonId, action: preferredAction });
  return mode === "api_first" ? `Where one of ${connector.name}'s actions does it, call that before you open its website, such as ${call}` : null;
}

export function mayNeedApps(request: string, currentUrl = ""): boolean {
  const meant = findConnectorForTextOrUrl(request, currentUrl);
  return buildConnectorCatalog().some((connector) => isConnectorConnected(connector) && mayHelp(connector, request, meant));
}

/** What the owner has connected himself may always; an open service, where he asks about what it knows. */
function mayHelp(connector: AppConnector, request: string, meant: AppConnector | null): boolean {
  return connector.tier !== "zero_config" || connector.id === meant?.id || isAbout(request, connector);
}

/** "weather", "cards" */
function isAbout(request: string, { officialProviderId }: AppConnector): boolean {
  const topic = listAddonSchemas().find(({ addon_id: id }) => id === officialProviderId)?.category;
  return topic !== undefined && topic !== "" && request.toLowerCase().includes(topic);
}
