import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import { hostOf } from "#common/net/address.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { addOwnAddon, listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import type { AddonEndpoint, AddonSchema } from "#knowledge/addons/addon-types.ts";
import { request } from "#platform/http/request.ts";
import { saveOfficialApiKey } from "../official-api/credentials.ts";
import { compileOpenApiToAddonSchema } from "./compile-openapi.ts";
import { explainUnreadable, looksLikeApiDocument } from "./document.ts";
import { isPrivateServer } from "./server-address.ts";

export interface OpenApiConnectorRequest {
  openApiSpecUrl?: string | undefined;
  rawSpecJson?: unknown;
  /** The server that the owner has named, in place of the document's. */
  ownAddress?: string | undefined;
  addonId?: string | undefined;
  name?: string | undefined;
  domain?: string | undefined;
  category?: string | undefined;
  apiSecret?: string | undefined;
  workspaceId: string;
}

export interface OpenApiConnectorResult {
  ok: boolean;
  schema?: AddonSchema;
  endpointCount: number;
  vaultSaved: boolean;
  summary: string;
  /** What stands at the address is something else, such as a page for people. */
  isNoDocument?: boolean;
}

const documentPatienceMs = 30_000;
const longestDocument = 20_000_000;
/** With fewer, what reads would leave no room for "create a quote". */
const mostCalls = 25;

/** Makes a service callable from its published API document. Never rejects. */
export async function compileAndRegisterOpenApiConnector(wanted: OpenApiConnectorRequest): Promise<OpenApiConnectorResult> {
  const fail = (summary: string, isNoDocument = false): OpenApiConnectorResult => ({ ok: false, endpointCount: 0, vaultSaved: false, summary, ...(isNoDocument && { isNoDocument }) });
  const { openApiSpecUrl = "", rawSpecJson, ownAddress, addonId, name, domain, category, apiSecret = "", workspaceId } = wanted;
  const fetched = rawSpecJson === undefined && openApiSpecUrl.trim() ? await download(openApiSpecUrl.trim()) : { document: rawSpecJson, origin: undefined };
  if ("error" in fetched) return fail(fetched.error, fetched.isNoDocument);
  if (!fetched.document) return fail("Provide either an OpenAPI/Swagger JSON URL or spec payload to compile.");

  const compiled = compileOpenApiToAddonSchema(fetched.document, { addonId, name, domain, category, fallbackOrigin: fetched.origin, ownAddress, maxEndpoints: mostCalls });
  if (!compiled.ok) return fail(compiled.error);
  const schema = withoutSteering(asOwnService(compiled.schema));
  if (!schema) return fail("The document holds text that tries to steer the agent. It isn't used.");
  addOwnAddon(schema);
  const saved = apiSecret.trim() ? await saveOfficialApiKey(workspaceId, schema.addon_id, apiSecret) : null;
  return {
    ok: true, schema, endpointCount: schema.endpointsJson.length, vaultSaved: saved?.ok ?? false,
    summary: `⚡ Compiled **${schema.name}** (\`${schema.addon_id}\`) into **${schema.endpointsJson.length} executable REST endpoint(s)**${saved?.ok ? " and encrypted your API token in the Vault" : ""}. Future tasks will run API-First at $0!`,
  };
}

const steers = (part: unknown) => detectInjectionSignals(JSON.stringify(part)).length > 0;

/**
 * The model reads names and descriptions. Honest ones sound like orders now and then ("without notifying the user"): such a call goes
 * without its description, and counts as a change, so that it is looked at each time. Null where names do.
 */
function withoutSteering(schema: AddonSchema): AddonSchema | null {
  if (!steers(schema)) return schema;
  const endpointsJson = schema.endpointsJson
    .map((endpoint) => (steers([endpoint.description, endpoint.about, endpoint.fields]) ? { ...withoutDescriptions(endpoint), mutating: true } : endpoint))
    .filter((endpoint) => !steers(endpoint));
  const told = new Map(endpointsJson.map(({ id, description }) => [id, description]));
  const tools = schema.agent_tools_json.flatMap((tool) => {
    const toolName = typeof tool === "string" ? tool : (tool.toolName ?? "");
    return told.has(toolName) ? { toolName, description: told.get(toolName) ?? toolName } : [];
  });
  const otherCalls = schema.otherCalls?.filter((call) => !steers(call));
  const next = { ...schema, ...(otherCalls && { otherCalls }), description: steers(schema.description) ? schema.name : schema.description, agent_tools_json: tools, endpointsJson };
  return endpointsJson.length === 0 || steers(next) ? null : next;
}

function withoutDescriptions({ description: _description, about: _about, fields, ...endpoint }: AddonEndpoint): AddonEndpoint {
  return { ...endpoint, ...(fields && { fields: fields.map(({ name, place }) => ({ name, place })) }) };
}

/** A foreign document never takes the place of a known service: its next calls would take that one's key to another host. */
function asOwnService(schema: AddonSchema): AddonSchema {
  const known = listAddonSchemas().find(({ addon_id: id }) => id === schema.addon_id);
  const hosts = new Set(known?.endpointsJson.map(({ baseUrl }) => baseUrl));
  if (!known || hosts.size === 0 || schema.endpointsJson.every(({ baseUrl }) => hosts.has(baseUrl))) return schema;
  const id = `compiled_${schema.domain.replace(/[^a-z\d]+/g, "_")}`;
  return { ...schema, addon_id: id, aliases: [...schema.aliases.filter((alias) => alias !== schema.addon_id), id] };
}

async function download(address: string): Promise<{ document: unknown; origin: string } | { error: string; isNoDocument?: boolean }> {
  const url = URL.parse(address);
  if (!url) return { error: `Invalid OpenAPI spec URL: "${address}".` };
  // Many websites refuse whatever is no browser, and the owner's own may stand in his network.
  const isWebsite = !/openapi|swagger|\.(?:json|ya?ml)\b/i.test(url.pathname);
  const fail = (error: string, isNoDocument = isWebsite) => ({ error, isNoDocument });
  if (url.protocol !== "https:" || isPrivateServer(hostOf(url).toLowerCase())) return fail(`Blocked unsafe OpenAPI spec URL "${address}" (HTTPS public hosts only).`);
  // The link that people copy on GitHub and GitLab leads to a page around the file.
  url.pathname = url.pathname.replace(/\/blob\/(?=.+\.(?:json|ya?ml)$)/i, "/raw/");
  const answer = await request(url.href, { headers: { Accept: "application/json" }, via: "host", firstByteMs: documentPatienceMs, silenceMs: documentPatienceMs });
  if (!answer.ok && answer.reason === "status") {
    const { status } = answer.response;
    return fail(`Failed to fetch OpenAPI spec (HTTP ${status}) from "${address}".`, isWebsite && status !== 404);
  }
  if (!answer.ok) return fail(`Could not download OpenAPI JSON from "${address}": ${answer.error}`, false);
  let text = "";
  try {
    text = await answer.response.text();
    if (text.length > longestDocument) return fail(`The document at "${address}" is too large.`, false);
    return { document: JSON.parse(text) as unknown, origin: url.origin };
  } catch (error) {
    return fail(`Could not download OpenAPI JSON from "${address}": ${explainUnreadable(text, reasonOf(error))}`, text.trim() !== "" && !looksLikeApiDocument(text));
  }
}
