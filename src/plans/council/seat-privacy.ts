import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import type { CouncilBackend, CouncilTarget, ReviewStudioPrefs } from "./council-types.ts";

const ownersBackends = new Set<CouncilBackend>(["local_ollama", "lan_ollama", "self_hosted_openai"]);

/** Texts for these are scrubbed first. */
export function isCloudCouncilBackend(backend: CouncilBackend): boolean {
  return !ownersBackends.has(backend);
}

/** Whether the seat may be asked while nothing is to go into the cloud: a server of the owner's may stand there too. */
export function staysWithOwner({ backend }: Pick<CouncilTarget, "backend">, prefs: ReviewStudioPrefs): boolean {
  if (isCloudCouncilBackend(backend)) return false;
  const server = serverAddressOf(backend, prefs);
  if (server === null) return true;
  const address = parseWebAddress(server);
  const host = address ? hostOf(address) : "";
  // A name of one word means something in the local network only.
  return /^[\w-]+$/.test(host) || isPrivateHost(host);
}

/** The address that the owner gave for his server; null for seats that have none. */
export function serverAddressOf(backend: CouncilBackend, { lanOllamaUrl, selfHostedUrl }: ReviewStudioPrefs): string | null {
  const given = { lan_ollama: lanOllamaUrl, self_hosted_openai: selfHostedUrl }[backend as string]?.trim();
  if (given === undefined) return null;
  return !given || /^https?:\/\//i.test(given) ? given : `http://${given}`;
}
