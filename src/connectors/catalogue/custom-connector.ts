/*
 * Makes a connector from an app's name and a text or address about its API, stores it and connects
 * it. The id comes from the name and ties the steps together: the API document is registered under
 * it, and the stored list replaces by it. Tools come from the compiled document if there is one,
 * else from the gateway's reply, else from three made-up ids. A document that can't be used
 * doesn't stop the connector; the summary tells of it.
 */
import { z } from "zod";
import { BrandConfig } from "#settings/brand-config.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { compileAndRegisterOpenApiConnector } from "../openapi/register-connector.ts";
import { activeWorkspaceId } from "../official-api/workspace.ts";
import { connectAppConnector, noKeyMarker } from "./connections.ts";
import type { AppConnector } from "./connector-types.ts";
import { customConnectors } from "./custom-connectors.ts";
import { usualScopes } from "./default-scopes.ts";

export interface CustomConnectorRequest {
  appName: string;
  /** The address of its API document, or of what is written about it. */
  docsUrlOrSpec: string;
  category?: string;
  apiKeyOrToken?: string;
  workspaceId?: string;
}

/**
 * Characters of the docs text that go into the fallback description, as the docs may be a whole
 * JSON document.
 */
const longestDocs = 60;

/**
 * Each field falls back to undefined by itself, so a bad icon doesn't cost a good description.
 */
const replySchema = z.object({
  shortDescription: z.string().min(1).optional().catch(undefined),
  defaultTools: z.array(z.coerce.string()).min(1).optional().catch(undefined),
  icon: z.string().min(1).optional().catch(undefined),
});

/** Makes a connector for an app that the catalogue doesn't have. With an API document, the agent can call it. */
export async function generateCustomConnector(wanted: CustomConnectorRequest): Promise<{ ok: true; connector: AppConnector; summary: string }> {
  const { category = "field_service_crm", apiKeyOrToken = "", workspaceId = activeWorkspaceId() } = wanted;
  const name = wanted.appName.trim() || "Custom API Connector";
  const docs = wanted.docsUrlOrSpec.trim();
  // "Garden Planner 2!" becomes "custom_garden_planner_2". The same name gives the same id again,
  // which makes a second run replace the first connector.
  const id = `custom_${name.toLowerCase().replace(/[^a-z\d]+/g, "_").replace(/^_+|_+$/g, "").slice(0, 36)}`;
  const isJson = docs.startsWith("{");
  // Only JSON text or an https address is compiled. Anything else leaves null, which means "not
  // tried" and brings no complaint in the summary.
  const compiled = docs && (isJson || /^https:/i.test(docs))
    ? await compileAndRegisterOpenApiConnector({ ...(isJson ? { rawSpecJson: docs } : { openApiSpecUrl: docs }), addonId: id, name, category, workspaceId })
    : null;
  const answer = await askGateway("/v1/connectors/auto-generate", { body: { appName: name, docsUrlOrSpec: docs, category } });
  // A failed answer counts as an empty reply, and so does a body that isn't an object, so the
  // fallbacks below take over.
  const { data: reply = {} } = replySchema.safeParse(answer.ok ? answer.body : {});
  const connector: AppConnector = {
    id, name, category, icon: reply.icon ?? "⚡", tier: "custom_generated", authType: "api_key",
    ...(compiled?.ok && { officialProviderId: compiled.schema?.addon_id }),
    shortDescription: reply.shortDescription ?? `Auto-generated REST/Webhook connector for ${name} (${docs.slice(0, longestDocs)}).`,
    secretLabel: `${name} API Key / Bearer Token`, placeholder: `Paste ${name} token or endpoint secret...`,
    docsUrl: docs.startsWith("http") ? docs : BrandConfig.activeCloudGatewayUrl,
    defaultTools: compiled?.schema?.endpointsJson.map((endpoint) => endpoint.id) ?? reply.defaultTools ?? [`${id}_read_records`, `${id}_create_draft`, `${id}_sync_webhook`],
    scopes: usualScopes,
  };
  customConnectors.update((others) => [connector, ...others.filter((other) => other.id !== id)]);
  // Without a key the marker is passed in its place, so the app is connected either way.
  await connectAppConnector(connector, apiKeyOrToken.trim() || noKeyMarker, workspaceId);
  const tools = connector.defaultTools.join("`, `");
  const problem = compiled && !compiled.ok ? ` The agent works on its website, for its document can't be used: ${compiled.summary}` : "";
  return { ok: true, connector, summary: `✨ Generated custom connector **${connector.icon} ${name}** with dynamic tools \`${tools}\` and enabled it in your workspace!${problem}` };
}
