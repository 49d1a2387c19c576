import type { AddonEndpoint } from "#knowledge/addons/addon-types.ts";
import { builtInAddons } from "#knowledge/addons/built-in-addons.ts";

const calls = new Set(builtInAddons.flatMap(({ addon_id: id, endpointsJson }) => endpointsJson.map((call) => nameOf(id, call))));

/** Whether the studio knows by itself what a call does. All others were described by somebody: an API document, or the exchange. */
export function isStudiosCall(addonId: string, call: AddonEndpoint): boolean {
  return calls.has(nameOf(addonId, call));
}

function nameOf(addonId: string, { id, method, baseUrl, pathTemplate }: AddonEndpoint): string {
  return [addonId, id, method, baseUrl, pathTemplate].join(" ");
}
