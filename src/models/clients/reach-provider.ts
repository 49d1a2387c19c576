/*
 * Decides whether a provider may be asked, and hands the call to the client that speaks its
 * protocol. accessTo turns the settings into the address, key and model of a call, or throws a
 * ProviderError that tells the owner what to change. streamReply then takes a complete call, lets
 * the client fill its reply, and checks how that ended. It doesn't repeat the checks of accessTo,
 * so those have to come first.
 */
import { askVaultAgain } from "#settings/settings-store.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { providerAddress } from "#settings/provider-address.ts";
import { ProviderCatalog, type ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import { isPairedPhone } from "../home-base/home-base-pairing.ts";
import { leavesNetwork } from "../local/leaves-network.ts";
import { streamClaudeMessages } from "./claude.ts";
import { streamManagedGemini } from "./cloud-gateway.ts";
import { streamGemini } from "./gemini.ts";
import type { ModelCall } from "./model-call.ts";
import { streamOpenAiCompatible } from "./openai-compatible.ts";
import { ProviderError } from "./provider-request.ts";
import { checkEnding } from "./reply-ending.ts";

/**
 * The Record type makes a new ProviderId fail to compile until it has a client here.
 */
const clients: Record<ProviderId, (call: ModelCall) => Promise<void>> = {
  gemini: streamManagedGemini,
  gemini_byok: streamGemini,
  claude: streamClaudeMessages,
  openai: streamOpenAiCompatible,
  openrouter: streamOpenAiCompatible,
  groq: streamOpenAiCompatible,
  deepseek: streamOpenAiCompatible,
  // Pairing is looked up at each call, and the module for it is loaded only on a paired phone.
  local: async (call) => (isPairedPhone() ? (await import("../home-base/stream-from-home.ts")).streamFromHome(call) : streamOpenAiCompatible(call)),
};

/** Fills the call's reply. Raises whatever keeps it from the whole of it. */
export async function streamReply(call: ModelCall): Promise<void> {
  // Clients write into call.reply as they go, so what arrived before a failure is still there for
  // the caller.
  await clients[call.provider.id](call);
  // Has to wait for the client, which sets the end reason. A stream that stops without one would
  // otherwise pass for a whole reply.
  checkEnding(call);
}

/** Where a provider is asked, and as whom. Raises what the owner has to change before. */
export function accessTo(
  settings: AppSettings, providerId: ProviderId, model: string,
): Pick<ModelCall, "provider" | "baseUrl" | "apiKey" | "model" | "settings"> {
  const provider = ProviderCatalog[providerId];
  const { apiKey, baseUrl, defaultModel } = settings.providers[providerId];
  const address = providerAddress(providerId, baseUrl);
  // A name of mere spaces counts as none: then the owner's default for this provider applies, and
  // after it the catalog's.
  const chosen = model.trim() || defaultModel || provider.defaultModel;
  // Checked with the resolved address and model, since both decide whether a local model leaves
  // the network.
  const obstacle = obstacleIn(settings, provider, address, chosen);
  if (obstacle) throw new ProviderError(obstacle);
  return { provider, baseUrl: address, apiKey: apiKey.trim(), model: chosen, settings };
}

/** What the owner has to change before this provider can be asked. */
function obstacleIn(settings: AppSettings, { id, name }: ProviderCatalogEntry, address: string, model: string): string | undefined {
  // Returns in either case, so a local model is never asked for a key.
  if (id === "local") {
    return isLocalOnly(settings) && leavesNetwork(address, model)
      ? `${model} runs outside your own network, and the settings allow local models only. Choose another one.`
      : undefined;
  }
  // Comes before the key checks: nobody should be told to add a key for a provider that the
  // settings rule out anyway.
  if (isLocalOnly(settings)) return `${name} runs in the cloud, and the settings allow local models only. Choose the local one.`;
  // Needs an address instead of a key of the owner's.
  if (id === "gemini") {
    return address ? undefined : `${name} is not connected in this version. Choose another provider.`;
  }
  if (settings.providers[id].apiKey.trim()) return undefined;
  // While secrets are still awaited, an empty key doesn't mean that the owner has none.
  if (!settings.isAwaitingSecrets) return `${name} needs an API key. Add yours.`;
  // What askVaultAgain returns goes first; the general text stands in where that is empty.
  return askVaultAgain() || `The key for ${name} is still being fetched from the vault. Try again in a moment.`;
}
