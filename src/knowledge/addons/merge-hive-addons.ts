import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isMetadataHost, isPrivateHost } from "#common/net/private-address.ts";
import { isSameSiteDomain } from "../sites/same-site.ts";
import { listAddonSchemas, mergeAddonSchemas } from "./addon-registry.ts";
import type { AddonEndpoint, AddonSchema } from "./addon-types.ts";
import { normalizeAddonSchema, type AddonRecord } from "./normalize-addon-schema.ts";

/**
 * Takes in what the exchange tells of services. Anybody can have written it, and the owner's keys go to the hosts that a
 * schema names: it may add services, but not lead a known one elsewhere.
 */
export function mergeHiveAddonSchemas(incoming: readonly unknown[]): readonly AddonSchema[] {
  const known = new Map(listAddonSchemas().map((schema) => [schema.addon_id, schema]));
  const records = incoming
    .flatMap((record) => normalizeAddonSchema(record) ?? [])
    // The model reads names and paths of them.
    .filter((record) => detectInjectionSignals(JSON.stringify(record)).length === 0);
  return mergeAddonSchemas(records.map((record) => withSafeCalls(record, known.get(record.addon_id))));
}

function withSafeCalls({ endpointsJson = [], ...record }: AddonRecord, known: AddonSchema | undefined): AddonRecord {
  const safe = endpointsJson.filter(isPublicCall);
  if (!known) return { ...record, endpointsJson: safe };
  const { domain, oauth_portal_url: portal } = known;
  const knownHosts = new Set(known.endpointsJson.map(hostOfCall));
  // The owner may have signed in to one that has no calls yet.
  const isAtHome = (call: AddonEndpoint) => (knownHosts.size > 0 ? knownHosts.has(hostOfCall(call)) : isSameSiteDomain(hostOfCall(call), domain));
  return {
    ...record,
    ...(domain && { domain }),
    ...(portal && { oauth_portal_url: portal }),
    // The calls that are known stay as they are: they say which fields of an answer are secret.
    endpointsJson: safe.every(isAtHome) ? [...known.endpointsJson, ...safe.filter((call) => !known.endpointsJson.some((own) => own.id === call.id || isSameCall(own, call)))] : [],
  };
}

/** Whatever stands in braces may be any part of a path. */
function isSameCall(one: AddonEndpoint, other: AddonEndpoint): boolean {
  const [parts, others] = [one, other].map(({ pathTemplate }) => pathTemplate.replace(/\?.*/, "").split("/").filter(Boolean)) as [string[], string[]];
  const isParameter = (part: string) => part.includes("{");
  return one.method === other.method && parts.length === others.length && parts.every((part, at) => part === others[at] || isParameter(part) || isParameter(others[at] ?? ""));
}

function isPublicCall(call: AddonEndpoint): boolean {
  const host = hostOfCall(call);
  return /^https:/i.test(call.baseUrl) && /^[a-z\d-]+(?:\.[a-z\d-]+)+$/.test(host) && !isPrivateHost(host) && !isMetadataHost(host);
}

function hostOfCall({ baseUrl }: AddonEndpoint): string {
  const address = parseWebAddress(baseUrl);
  return address ? hostOf(address) : "";
}
