import { isPassedOn, leavesNetwork } from "#models/local/leaves-network.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { providerAddress } from "#settings/provider-address.ts";
import type { CouncilBackend, CouncilTarget, ReviewStudioPrefs } from "../council-types.ts";

const ownersBackends = new Set<CouncilBackend>(["local_ollama", "lan_ollama", "self_hosted_openai"]);

/** Texts for these are scrubbed first. */
export function isCloudSeat({ backend, modelId }: Pick<CouncilTarget, "backend" | "modelId">): boolean {
  return !ownersBackends.has(backend) || isPassedOn(modelId);
}

/** Whether the seat may be asked while nothing is to go into the cloud: a server of the owner's may stand there too. */
export function staysWithOwner(target: Pick<CouncilTarget, "backend" | "modelId">, prefs: ReviewStudioPrefs): boolean {
  const server = serverAddressOf(target.backend, prefs) ?? localModelHost.getProfile().ollamaEndpoint;
  return !isCloudSeat(target) && !leavesNetwork(server, target.modelId);
}

/** The address that the owner gave for his server; null for seats that have none. */
export function serverAddressOf(backend: CouncilBackend, { lanOllamaUrl, selfHostedUrl }: ReviewStudioPrefs): string | null {
  const given = { lan_ollama: lanOllamaUrl, self_hosted_openai: selfHostedUrl }[backend as string]?.trim();
  return given ? providerAddress("local", given) : (given ?? null);
}
