import { isRecord } from "#common/is-record.ts";
import { hostOf } from "#common/net/address.ts";
import { mayBePlaceholderHost } from "#common/net/placeholder-host.ts";
import { isMetadataHost, isPrivateHost } from "#common/net/private-address.ts";
import { nodeIn, textIn, type DocumentNode } from "./document.ts";

export interface ServerAddress {
  baseUrl: string;
  /** Stands before every path; "" for none. */
  basePath: string;
  host: string;
}

/** Names without a dot are found in the local network alone. */
export function isPrivateServer(host: string): boolean {
  return !host || isPrivateHost(host) || isMetadataHost(host) || /\.(?:local|internal|localhost|home|lan)$/.test(host) || !/[.:]/.test(host);
}

const askForAddress = "Write the real one under “Address of your account”.";

/** Where the calls of an API document go: only to public servers, and over HTTPS. What the owner names himself (`ownAddress`) holds. */
export function findServerAddress(document: DocumentNode, { fallbackOrigin = "", ownAddress = "" } = {}): ServerAddress | { error: string } {
  const declared = addressIn(document) || swaggerHostIn(document);
  const address = ownAddress.trim() ? ownServer(ownAddress.trim(), declared) : declared || fallbackOrigin;
  if (!address) return { error: "OpenAPI spec does not declare an HTTPS server/host URL." };
  const full = address.startsWith("/") && fallbackOrigin ? (URL.parse(address, fallbackOrigin)?.href ?? address) : address;
  const url = URL.parse(full);
  // A variable without a value would stay in the name.
  if (!url || /[{}]|%7b/i.test(url.host)) return { error: `Invalid OpenAPI server URL "${full}". ${askForAddress}` };
  if (url.protocol !== "https:") return { error: `Refused non-HTTPS OpenAPI server URL "${full}".` };
  const host = hostOf(url).toLowerCase();
  if (isPrivateServer(host)) return { error: `SSRF Guard blocked private/internal OpenAPI host "${host}".` };
  if (!ownAddress.trim() && mayBePlaceholderHost(host)) return { error: `The document names only a placeholder as its server: "${host}". ${askForAddress}` };
  return { baseUrl: url.origin, basePath: url.pathname.replace(/\/+$/, ""), host };
}

/** With the document's path, unless the owner has named one. */
function ownServer(given: string, declared: string): string {
  const address = /^[a-z]+:\/\//i.test(given) ? given : `https://${given}`;
  const hasPath = (URL.parse(address)?.pathname ?? "/") !== "/";
  return hasPath ? address : `${address.replace(/\/+$/, "")}${declared.replace(/^[a-z]+:\/\/[^/]*/i, "")}`;
}

function addressIn(document: DocumentNode): string {
  const server = serverIn(document);
  return textIn(server, "url").replace(/\{([^{}]+)\}/g, (written, name: string) => textIn(nodeIn(nodeIn(server, "variables"), name), "default") || written);
}

function swaggerHostIn(document: DocumentNode): string {
  const host = textIn(document, "host").replace(/^[a-z]+:\/\//i, "").replace(/\/+$/, "");
  const path = textIn(document, "basePath");
  return host && `https://${host}${path && !path.startsWith("/") ? "/" : ""}${path}`;
}

/** The first one that can be reached over HTTPS, else the first. */
export function serverIn(document: DocumentNode): DocumentNode | undefined {
  const servers = Array.isArray(document["servers"]) ? document["servers"].filter(isRecord) : [];
  return servers.find((one) => /^https:\/\//i.test(textIn(one, "url"))) ?? servers[0];
}
