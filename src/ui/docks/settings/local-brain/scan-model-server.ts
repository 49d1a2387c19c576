/*
 * Finds out which models the owner can use, from two sources: the host's probe of Ollama and the
 * machine, and the model list of the server in the settings. The host is refreshed first, then the
 * server is asked, and both results go into localBrain in one change. A server that doesn't answer
 * is kept apart from one without models, since the status differs.
 */
import { z } from "zod";
import type { LocalHostProfile } from "#models/local/host-profile.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { canAnswer, defaultOllamaAddress, jsonOf, listOllamaModels, ollamaAddressOf } from "#models/local/ollama-server.ts";
import { request } from "#platform/http/request.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { localBrain, patchLocalBrain } from "./local-brain-state.ts";

/**
 * Holds for each request on its own, so a scan may take longer in all.
 */
const longestScanMs = 2800;
/**
 * An answer whose data isn't a usable list counts as an empty one, and ids that are numbers become
 * text.
 */
const modelListSchema = z.object({ data: z.array(z.object({ id: z.coerce.string() })).catch([]) });

/** Looks at this machine, and for the models of the owner's server. */
export async function scanLocalModelServer(address?: string): Promise<void> {
  if (localBrain.getState().isScanning) return;
  patchLocalBrain({ isScanning: true });
  const { baseUrl } = loadSettings().providers.local;
  const base = (address?.trim() || baseUrl.trim() || `${defaultOllamaAddress}/v1`).replace(/\/+$/, "");
  const profile = await refreshHost(base);
  const serverModels = await readServerModels(modelsAddressOf(base));
  const { installedOllamaModels: installed, ollamaOnline } = profile;
  patchLocalBrain({
    ...(ollamaOnline && { obstacle: null }),
    isScanning: false,
    serverModels: serverModels ?? [],
    status: serverModels
      ? foundText(new Set([...installed, ...serverModels]).size)
      : ollamaOnline
        ? `✅ Ollama Online — ${installed.length} model(s) installed on disk.`
        : `⚠️ No active local server responded at ${base}. Start Ollama / LM Studio or use 1-Click Auto-Setup.`,
  });
}

export function modelsAddressOf(base: string): string {
  return base.endsWith("/v1") ? `${base}/models` : `${base}/v1/models`;
}

function foundText(count: number): string {
  return count > 0
    ? `✅ Found ${count} model(s) installed on your computer/server.`
    : "⚠️ Connected to server, but no models are downloaded yet.";
}

/** The host goes with the owner's address where that is an Ollama, so that models arrive where the chats look for them. */
async function refreshHost(base: string): Promise<LocalHostProfile> {
  const address = ollamaAddressOf(base);
  const isKnown = address === localModelHost.getProfile().ollamaEndpoint;
  const signal = AbortSignal.timeout(longestScanMs);
  // An address the host already has isn't asked again. Where no Ollama answers, the host is probed
  // without a new address.
  const isOllama = !isKnown && (await listOllamaModels(address, "/api/tags", { signal })) !== null;
  return localModelHost.probeOllamaAndHardware(isOllama ? address : undefined);
}

/** Null when the server doesn't answer in time. */
async function readServerModels(address: string): Promise<string[] | null> {
  const signal = AbortSignal.timeout(longestScanMs);
  const answer = await request(address, { signal, via: "host", isOwnersAddress: true });
  const list = answer.ok ? await jsonOf(answer.response) : null;
  if (list === null) return null;
  // Gives an empty list, not null, for an answer without usable models: the server was reached,
  // and the status says so.
  return (modelListSchema.safeParse(list).data?.data ?? []).map(({ id }) => id.trim()).filter((id) => id && canAnswer(id));
}
