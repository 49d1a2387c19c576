import { z } from "zod";
import { normalizeWorkspaceId } from "#common/connectors/credential-id.ts";
import { freeId } from "#common/ids.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { slugOf } from "#common/text/slug-of.ts";
import { removeOwnAddon } from "#knowledge/addons/addon-registry.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { looksLikeApiDocument } from "../openapi/document.ts";
import { compileAndRegisterOpenApiConnector, type OpenApiConnectorResult } from "../openapi/register-connector.ts";
import { isPrivateServer } from "../openapi/server-address.ts";
import { allWorkspaces, companyOfWorkspace, workspaceOnScreen } from "../official-api/workspace.ts";
import { connectAppConnector, disconnectAppConnector, noKeyMarker } from "./connect-app.ts";
import { websiteTools } from "./curated-connectors.ts";
import { forgetConnectorScopes, isConnectorConnected } from "./connections.ts";
import type { AppConnector } from "./connector-types.ts";
import { customConnectors } from "./custom-connectors.ts";
import { usualScopes } from "./default-scopes.ts";

export interface CustomConnectorRequest {
  appName: string;
  /** An API document or its address, or that of the app's website. */
  docsUrlOrSpec: string;
  /** Where the owner's own account is, if the document doesn't know. */
  ownAddress?: string;
  category?: string;
  apiKeyOrToken?: string;
  workspaceId?: string;
}

export type CustomConnectorResult = { ok: true; connector: AppConnector; summary: string } | { ok: false; summary: string };

const replySchema = z.object({
  shortDescription: z.string().min(1).optional().catch(undefined),
  defaultTools: z.array(z.coerce.string()).min(1).optional().catch(undefined),
  icon: z.string().min(1).optional().catch(undefined),
});

/** Makes a connector for an app that the catalogue doesn't have. With an API document the agent can call it, else it works on its website. */
export async function generateCustomConnector(wanted: CustomConnectorRequest): Promise<CustomConnectorResult> {
  const { category = "field_service_crm", ownAddress, apiKeyOrToken = "", workspaceId = workspaceOnScreen() } = wanted;
  const name = wanted.appName.trim() || "Custom API Connector";
  const docs = withScheme(wanted.docsUrlOrSpec.trim());
  const id = idOf(name);
  const compiled = await compile(docs, { addonId: id, name, category, workspaceId, ownAddress });
  if (compiled && !compiled.ok && !compiled.isNoDocument) return { ok: false, summary: compiled.summary };

  const schema = compiled?.schema;
  const address = /^https?:/i.test(docs) ? docs : (schema?.oauth_portal_url ?? "");
  const user = findOtherAccount(id, schema?.addon_id, address, workspaceId);
  if (user) {
    removeOwnAddon(schema?.addon_id);
    return { ok: false, summary: `${user} already uses “${name}”, at another address. Give this one a name of its own.` };
  }
  const earlier = customConnectors.getState().find((connector) => connector.id === id);
  // It has moved, as from a trial account to the real one: two services of one name would be neither's.
  if (earlier?.officialProviderId && earlier.officialProviderId !== schema?.addon_id) await removeCustomConnector(earlier);

  const answer = await askGateway("/v1/connectors/auto-generate", { body: { appName: name, docsUrlOrSpec: docs, category } });
  const { data: reply = {} } = replySchema.safeParse(answer.ok ? answer.body : {});
  const connector: AppConnector = {
    id, name, category, icon: reply.icon ?? "⚡", tier: "custom_generated", authType: "api_key",
    ...(schema && { officialProviderId: schema.addon_id }),
    shortDescription: reply.shortDescription ?? schema?.description ?? "Added by you.",
    secretLabel: `${name} API Key / Bearer Token`, placeholder: `Paste ${name} token or endpoint secret...`,
    docsUrl: address, ...(!schema && address && { oauthPortalUrl: address }),
    // Without a document, nothing stands behind any other tool.
    defaultTools: schema?.endpointsJson.map((endpoint) => endpoint.id) ?? websiteTools,
    scopes: usualScopes,
  };
  customConnectors.update((others) => [connector, ...others.filter((other) => other.id !== id)]);
  const key = apiKeyOrToken.trim();
  const connected = await connectAppConnector(connector, key || noKeyMarker, workspaceId);
  const made = `✨ Generated custom connector **${connector.icon} ${name}** with dynamic tools \`${connector.defaultTools.join("`, `")}\``;
  if (!connected.ok) return { ok: true, connector, summary: `${made}. ${connected.message}` };
  const reason = /^http:/i.test(docs) ? "An API document is read only from an https address on the internet. Without one" : "Without an API document";
  const unused = !schema && key ? `${reason}, the agent works on the website, and the key isn't used.` : "";
  return { ok: true, connector, summary: [`${made} and enabled it in your workspace!`, connected.found ?? unused].filter(Boolean).join(" ") };
}

/** An app that is added again keeps its id. Another one would take its place, and get its key. */
function idOf(name: string): string {
  const slug = slugOf(name).replace(/^_+|_+$/g, "").slice(0, 36);
  const isOthers = (id: string) => customConnectors.getState().some((other) => other.id === id && other.name.toLowerCase() !== name.toLowerCase());
  return freeId(`custom_${slug}`, isOthers);
}

/** The company that has another account under this name, which would be lost; "" for none. */
function findOtherAccount(id: string, providerId: string | undefined, address: string, workspaceId: string): string {
  const known = customConnectors.getState().find((connector) => connector.id === id);
  const before = known?.officialProviderId ?? known?.oauthPortalUrl;
  if (!known || !before || before === (providerId ?? address)) return "";
  const user = allWorkspaces().find((some) => some !== normalizeWorkspaceId(workspaceId) && isConnectorConnected(known, some));
  return user ? companyOfWorkspace(user) || "A chat without a project" : "";
}

/** Null for what is only written for people. */
async function compile(docs: string, about: { addonId: string; name: string; category: string; workspaceId: string; ownAddress: string | undefined }): Promise<OpenApiConnectorResult | null> {
  if (looksLikeApiDocument(docs)) return compileAndRegisterOpenApiConnector({ ...about, rawSpecJson: docs });
  return /^https:/i.test(docs) ? compileAndRegisterOpenApiConnector({ ...about, openApiSpecUrl: docs }) : null;
}

/** "buildertrend.com" is an address, too. In the owner's own network, servers speak plain HTTP. */
function withScheme(docs: string): string {
  const address = /^[\p{L}\p{N}_-]+(?:\.[\p{L}\p{N}_-]+)+(?::\d+)?(?:\/\S*)?$/u.test(docs) ? parseWebAddress(docs) : null;
  return address ? `${isPrivateServer(hostOf(address)) ? "http" : "https"}://${docs}` : docs;
}

/** It is gone for every company, and so are its keys. */
export async function removeCustomConnector(connector: AppConnector): Promise<void> {
  for (const workspaceId of allWorkspaces()) {
    await disconnectAppConnector(connector, workspaceId);
    forgetConnectorScopes(connector, workspaceId);
  }
  customConnectors.update((others) => others.filter(({ id }) => id !== connector.id));
  removeOwnAddon(connector.officialProviderId);
}
