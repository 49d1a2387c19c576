import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isNamedAtHome, isPrivateHost } from "#common/net/private-address.ts";
import type { ProviderId } from "./app-settings.ts";
import { ProviderCatalog } from "./provider-catalog.ts";

const singleCall = /\/(?:chat\/completions|completions|messages|models(?:\/[^/]+)?|responses|api\/(?:chat|generate|tags))$/i;
const onlyHost = /^https?:\/\/[^/]+$/i;

/** Where a provider is asked, without a slash at its end. People paste the address of a single call, or leave out its beginning or its version. */
export function providerAddress(id: ProviderId, typed: string): string {
  const usual = ProviderCatalog[id].defaultBaseUrl.replace(/\/+$/, "");
  const written = typed.trim().replace(/\/+$/, "");
  if (!written || id === "gemini") return written || usual;
  const address = withProtocol(written).replace(singleCall, "");
  // Their clients add it themselves.
  if (id === "claude" || id === "gemini_byok") return address.replace(/\/v1(?:beta)?(?:\/openai)?$/i, "");
  if (!onlyHost.test(address)) return address;
  // Whoever gives only the name of a computer at home has left Ollama on its usual port.
  const port = address === `http://${written}` && !written.includes(":") ? ":11434" : "";
  // Local servers tell their owner no more than host and port.
  return id === "local" ? `${address}${port}/v1` : usual.startsWith(`${address}/`) ? usual : address;
}

/** An address of a server as people type it: a port alone is one on this machine. A key goes to none outside in the clear; those at home mostly speak nothing else. */
export function withProtocol(address: string): string {
  if (/^[a-z][a-z\d+.-]*:\/\//i.test(address)) return address;
  if (/^:?\d{2,5}(?=\/|$)/.test(address)) return `http://localhost:${address.replace(/^:/, "")}`;
  const parsed = parseWebAddress(address);
  const host = parsed ? hostOf(parsed) : "";
  const isOutside = host.includes(".") && !isPrivateHost(host) && !isNamedAtHome(host);
  return `${isOutside ? "https" : "http"}://${address}`;
}
