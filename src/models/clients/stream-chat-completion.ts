import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { requestContext } from "#platform/ports.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog, type ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import { longestGpuWorkMs, withGpuSlot } from "../local/gpu-slots.ts";
import { tokenUsageMeter } from "../metering/token-usage-meter.ts";
import type { TokenUsageRecord } from "../metering/token-usage-record.ts";
import { streamClaudeMessages } from "./claude.ts";
import { streamManagedGemini } from "./cloud-gateway.ts";
import { streamGemini } from "./gemini.ts";
import { ModelReply, systemTextOf, type ModelCall } from "./model-call.ts";
import { preparePictures } from "./model-pictures.ts";
import { streamOpenAiCompatible } from "./openai-compatible.ts";
import { ProviderError, wordFailure } from "./provider-request.ts";
import { checkEnding, isCutShort } from "./reply-ending.ts";
import { toRequestMessages } from "./request-messages.ts";
import type { ChatCompletion, StreamCallbacks } from "./stream-callbacks.ts";

/** Raises whatever keeps it from the whole reply. */
type StreamingClient = (call: ModelCall) => Promise<void>;

const clients: Record<ProviderId, StreamingClient> = {
  gemini: streamManagedGemini,
  gemini_byok: streamGemini,
  claude: streamClaudeMessages,
  openai: streamOpenAiCompatible,
  openrouter: streamOpenAiCompatible,
  groq: streamOpenAiCompatible,
  deepseek: streamOpenAiCompatible,
  local: streamOpenAiCompatible,
};

/**
 * Every streamed model call of the studio. Never rejects: a failure is told once, to `onError` and in the
 * result. `onError` hears nothing of a call that the caller's signal ended.
 */
export async function streamChatCompletion(
  messages: readonly ChatMessage[],
  settings: AppSettings,
  providerId: ProviderId,
  model: string,
  callbacks: StreamCallbacks,
  signal?: AbortSignal,
): Promise<ChatCompletion> {
  const reply = new ModelReply(callbacks.onChunk);
  const provider = ProviderCatalog[providerId];
  try {
    const call = await prepareCall(messages, settings, provider, model);
    const stream = () => streamMetered({ ...call, reply, signal, onSlowLoad: callbacks.onSlowLoad });
    const slot = { callerLabel: "model_reply", signal, leaseMaxHoldMs: longestGpuWorkMs };
    const usage = await (providerId === "local" ? withGpuSlot(slot, stream) : stream());
    callbacks.onFinish?.(reply.text, usage);
    return { ok: true, text: reply.text, usage, isCutShort: isCutShort(reply), isAborted: false };
  } catch (failure) {
    if (signal?.aborted) return { ok: false, text: reply.text, isAborted: true };
    const { message: error, status } = wordFailure({ provider }, failure);
    callbacks.onError?.(error);
    return { ok: false, text: reply.text, isAborted: false, error, status };
  }
}

async function streamMetered(call: ModelCall): Promise<TokenUsageRecord> {
  const { provider, model, settings, inputText, reply } = call;
  tokenUsageMeter.startStreamTracking(provider.id, model, inputText);
  try {
    await clients[provider.id](call);
    checkEnding(call);
  } catch (error) {
    tokenUsageMeter.cancelStreamTracking();
    throw error;
  }
  return tokenUsageMeter.finishStreamTracking({
    provider: provider.id, model, settings, estimatedInputText: inputText, outputText: reply.text, ...reply.tokens,
  });
}

async function prepareCall(
  messages: readonly ChatMessage[], settings: AppSettings, provider: ProviderCatalogEntry, model: string,
): Promise<Omit<ModelCall, "reply" | "signal" | "onSlowLoad">> {
  const { apiKey, baseUrl, defaultModel } = settings.providers[provider.id];
  const address = addressOf(provider, baseUrl);
  const obstacle = obstacleIn(settings, provider, address);
  if (obstacle) throw new ProviderError(obstacle);
  const context = requestContext.call(settings, messages);
  const turns = toRequestMessages(await preparePictures(messages));
  return {
    provider,
    baseUrl: address,
    apiKey: apiKey.trim(),
    model: model.trim() || defaultModel || provider.defaultModel,
    settings,
    context,
    messages: turns,
    inputText: [systemTextOf(context), ...turns.map(({ text }) => text)].join("\n"),
  };
}

function addressOf({ id, defaultBaseUrl }: ProviderCatalogEntry, baseUrl: string): string {
  const address = (baseUrl.trim() || defaultBaseUrl).replace(/\/+$/, "");
  // Local servers tell their owner no more than host and port.
  return id === "local" && /^https?:\/\/[^/]+$/i.test(address) ? `${address}/v1` : address;
}

/** What the owner has to change before this provider can be asked. */
function obstacleIn(settings: AppSettings, { id, name }: ProviderCatalogEntry, address: string): string | undefined {
  if (id === "local") return undefined;
  if (settings.strictLocalOnlyMode) return `${name} runs in the cloud, and the settings allow local models only. Choose the local one.`;
  if (id === "gemini") {
    return address ? undefined : `${name} is not connected in this version. Choose another provider.`;
  }
  if (settings.providers[id].apiKey.trim()) return undefined;
  return settings.isAwaitingSecrets
    ? `The key for ${name} is still being fetched from the vault. Try again in a moment.`
    : `${name} needs an API key. Add yours.`;
}
