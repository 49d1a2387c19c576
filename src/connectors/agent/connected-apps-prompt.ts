/*
 * Builds the part of the prompt that lists the apps connected in the active workspace. Each app
 * gets one line, with the scopes that are switched on and either the calls of its service or the
 * website to work on. A line whose service has calls that aren't the studio's own is also noted
 * for the session, and all lines are escaped before they are joined.
 */
import { escapeOutsideText, noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";
import { getConnectorScopes, isConnectorConnected } from "../catalogue/connections.ts";
import type { AppConnector } from "../catalogue/connector-types.ts";
import { describeCalls } from "../official-api/describe-calls.ts";
import { isStudiosCall } from "../official-api/own-calls.ts";
import { activeWorkspaceId } from "../official-api/workspace.ts";
import { websiteOf } from "./plugin-blueprint.ts";

const mostConnectors = 35;

/** What the model is told of the apps that it may use; "" for none. */
export function buildConnectedAppsPromptBlock(mayHelp: (connector: AppConnector) => boolean = () => true): string {
  const workspaceId = activeWorkspaceId();
  // The cut comes last, so that apps that aren't connected or can't help take none of the 35
  // places.
  const connected = buildConnectorCatalog().filter((connector) => isConnectorConnected(connector, workspaceId) && mayHelp(connector)).slice(0, mostConnectors);
  if (connected.length === 0) return "";
  const lines = connected.map((connector) => {
    // { read: true, change: false } becomes [read].
    const scopes = Object.entries(getConnectorScopes(connector, workspaceId)).flatMap(([scope, isOn]) => (isOn ? [scope] : []));
    const { icon, name, id, officialProviderId = id } = connector;
    const service = listAddonSchemas().find(({ addon_id: addon }) => addon === officialProviderId);
    const calls = service && describeCalls(service);
    const line = `- ${icon} **${name}** (\`provider: "${officialProviderId}"\`): AllowedScopes=[${scopes.join(", ")}]`;
    const website = websiteOf(connector);
    // A service without calls to describe is told as a website, just as an app without a service
    // is. Without an address the line ends after "website".
    const told = calls ? `${line} | Actions=[${calls}]` : `${line} | only on its website${website && `: ${website}`}`;
    // Names and calls can come from an API document, or from the exchange.
    if (service?.endpointsJson.some((call) => !isStudiosCall(service.addon_id, call))) noteOutsideWords(getTurnSessionId(), `the app "${name}"`, told);
    // Escaping comes after the note above, which gets the text as it was.
    return escapeOutsideText(told);
  });
  return [
    `\n### 🔌 ACTIVE CONNECTED APPS & DYNAMIC MCP/API TOOLS (Workspace: ${workspaceId})`,
    "Use `call_official_api` (or the browser, on their websites) to interact with these connected platforms. Money-moving endpoints remain hard-locked behind Human Approval:",
    ...lines,
  ].join("\n");
}
