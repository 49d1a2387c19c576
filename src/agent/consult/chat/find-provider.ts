import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { webAiProviders, type WebAiProviderId } from "#settings/web-ai-providers.ts";

/** Without a provider of its own, a text belongs to this one. */
const usualProvider = "gemini" satisfies WebAiProviderId;
const providerIds = Object.keys(webAiProviders) as WebAiProviderId[];

/** Whose chat an address opens. */
export function detectWebAiProvider(address: string): WebAiProviderId | undefined {
  const url = parseWebAddress(address);
  const host = url ? hostOf(url) : "";
  const isHere = (known: string) => (known.startsWith(".") ? host.endsWith(known) : host === known);
  return providerIds.find((id) => webAiProviders[id].hosts.some(isHere));
}

export function isWebAiChatUrl(address: string): boolean {
  return detectWebAiProvider(address) !== undefined;
}

/** The page that a name stands for. An address stands for itself. */
export function defaultWebAiChatUrl(nameOrAddress: string, currentUrl = ""): string {
  if (/^https?:\/\//i.test(nameOrAddress.trim())) return nameOrAddress;
  const name = nameOrAddress.toLowerCase();
  const named = providerIds.find((id) => webAiProviders[id].calledAs?.some((word) => name.includes(word)));
  if (named) return webAiProviders[named].home;
  return isWebAiChatUrl(currentUrl) ? currentUrl : webAiProviders[usualProvider].home;
}

/** Whom a name or an address means; without one, the chat that is in front. */
export function findProvider(nameOrAddress: string, currentUrl: string): WebAiProviderId {
  const name = nameOrAddress.trim().toLowerCase();
  return providerIds.find((id) => id === name) ?? detectWebAiProvider(defaultWebAiChatUrl(name, currentUrl)) ?? usualProvider;
}
