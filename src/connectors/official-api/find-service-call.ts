import { pickAddonEndpoint, pickAddonForIntent } from "#knowledge/addons/addon-picker.ts";
import { isExecutable, listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import type { AddonEndpoint, AddonSchema } from "#knowledge/addons/addon-types.ts";

export interface WantedCall {
  provider: string;
  action?: string | undefined;
  endpoint?: string | undefined;
  query?: string | undefined;
}

/** Null for a service that the studio can't call. */
export function findService({ provider, query = "" }: Pick<WantedCall, "provider" | "query">): AddonSchema | null {
  const wanted = provider.trim().toLowerCase();
  const named = listAddonSchemas().find(({ addon_id: id }) => id === wanted);
  if (named) return isExecutable(named) ? named : null;
  return wanted ? null : pickAddonForIntent(query, "");
}

/** The call that is meant. One that changes something has to be named by its id: a guess could do harm. */
export function findServiceCall(schema: AddonSchema, { action, endpoint, query }: Omit<WantedCall, "provider">): AddonEndpoint | null {
  const wanted = [action, endpoint, query].find((text) => text?.trim())?.trim() ?? "";
  const found = pickAddonEndpoint(schema, wanted);
  if (!found?.mutating || found.id.toLowerCase() === wanted.toLowerCase()) return found;
  return schema.endpointsJson.find(({ mutating }) => !mutating) ?? null;
}
