import type { AddonSchema } from "#knowledge/addons/addon-types.ts";

/** The calls of a service for the model, each with what it needs, so that nobody has to guess. */
export function describeCalls({ endpointsJson }: Pick<AddonSchema, "endpointsJson">): string {
  return endpointsJson.map(({ id, pathTemplate, bodySchema, mutating }) => {
    const inPath = [...pathTemplate.matchAll(/\{([^{}]+)\}/g)].flatMap(([, name = ""]) => (name === "account_sid" ? [] : [name]));
    const inBody = typeof bodySchema === "object" && bodySchema !== null ? Object.keys(bodySchema).filter((name) => name !== "idempotency_key") : [];
    const needed = [...inPath, ...inBody];
    return `${id}${needed.length > 0 ? `(${needed.join(", ")})` : ""}${mutating ? " changes" : ""}`;
  }).join("; ");
}
