/*
 * Reduces the security schemes that an API document declares, in the place of OpenAPI 3 or else of
 * Swagger 2, to one way of sending the key.
 */
import { isRecord } from "#common/is-record.ts";
import { nodeIn, textIn, type DocumentNode } from "./document.ts";

export interface AuthMode {
  authHeaderMode: "bearer" | "basic" | "query_key" | "x_api_key";
  authHeaderName?: string;
}

/** How the service wants its key. */
export function detectAuthMode(document: DocumentNode): AuthMode {
  const declared = nodeIn(nodeIn(document, "components"), "securitySchemes") ?? nodeIn(document, "securityDefinitions") ?? {};
  const schemes = Object.values(declared).filter(isRecord).map((scheme) => ({
    type: textIn(scheme, "type").toLowerCase(), scheme: textIn(scheme, "scheme").toLowerCase(), place: textIn(scheme, "in") || "header", name: textIn(scheme, "name") || "x-api-key",
  }));
  // The first OAuth, bearer or basic scheme wins, even over an API key declared before it.
  for (const { type, scheme } of schemes) {
    if (type === "oauth2" || type === "openidconnect" || (type === "http" && scheme === "bearer")) return { authHeaderMode: "bearer" };
    if (type === "basic" || (type === "http" && scheme === "basic")) return { authHeaderMode: "basic" };
  }
  const key = schemes.find(({ type }) => type === "apikey");
  // With nothing recognisable declared, bearer is the assumption.
  if (!key) return { authHeaderMode: "bearer" };
  if (key.place === "query") return { authHeaderMode: "query_key", authHeaderName: key.name };
  // A key for the Authorization header counts as bearer, so it needs no header name.
  return key.name.toLowerCase() === "authorization" ? { authHeaderMode: "bearer" } : { authHeaderMode: "x_api_key", authHeaderName: key.name };
}
