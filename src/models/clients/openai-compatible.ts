import { z } from "zod";
import type { EngineAddress } from "#common/operations/local-model-operations.ts";
import { loadIntoEngine } from "../local/llama-cpp-engine.ts";
import { localModelHost } from "../local/local-model-host.ts";
import { listOllamaModels, ollamaAddressOf } from "../local/ollama-server.ts";
import { estimateTokens } from "../metering/token-usage-meter.ts";
import { sendToLocalServer } from "./local-server-request.ts";
import { systemTextOf, type ModelCall } from "./model-call.ts";
import { lenient, ProviderError, readReplyEvents, refusalOf, sendToProvider, type ProviderRequest } from "./provider-request.ts";
import type { RequestMessage } from "./request-messages.ts";
import { isSizeRefusal } from "./size-refusal.ts";
import { withTimeLimit } from "./time-limit.ts";

const firstAnswerMs = 35_000;
/** A model on the owner's machine takes its time over pictures and long prompts. */
const heavyFirstAnswerMs = 45_000;
const longPromptLength = 16_000;
/** A model that is in memory already is there sooner. */
const quickLoadMs = 1000;

const count = lenient(z.number());
/** Each service has its own name for the thoughts. */
const withContent = lenient(z.object({
  content: lenient(z.string()), reasoning_content: lenient(z.string()), reasoning: lenient(z.string()), thinking: lenient(z.string()),
}));

/** The lines of Ollama's own protocol, and the events of all others. */
const eventSchema = z.object({
  message: withContent,
  done: lenient(z.boolean()),
  done_reason: lenient(z.string()),
  prompt_eval_count: count,
  eval_count: count,
  choices: lenient(z.array(z.object({ delta: withContent, finish_reason: lenient(z.string()) }))),
  usage: lenient(z.object({
    prompt_tokens: count,
    completion_tokens: count,
    prompt_tokens_details: lenient(z.object({ cached_tokens: count })),
    completion_tokens_details: lenient(z.object({ reasoning_tokens: count })),
  })),
});

/** Models that have refused pictures, by provider and name. */
const blindModels = new Set<string>();

export function takesPictures(provider: string, model: string): boolean {
  return !blindModels.has(`${provider} ${model}`);
}

/** For all services that speak OpenAI's protocol, and for the owner's local model server. */
export async function streamOpenAiCompatible(call: ModelCall): Promise<void> {
  const response = await firstAnswer(call);
  if (!response.ok) {
    const refusal = await refusalOf(call, response);
    const isAboutImages = hasImages(call) && (response.status === 400 || response.status === 422) && !isSizeRefusal(refusal.message);
    if (!isAboutImages) throw refusal;
    blindModels.add(`${call.provider.id} ${call.model}`);
    if (call.canDescribePictures) throw refusal;
    return streamOpenAiCompatible({ ...call, messages: call.messages.map(withoutImages) });
  }
  for await (const event of readReplyEvents(call, response, eventSchema)) {
    call.reply.count({
      exactInputTokens: event.prompt_eval_count ?? event.usage?.prompt_tokens,
      exactOutputTokens: event.eval_count ?? event.usage?.completion_tokens,
      cachedInputTokens: event.usage?.prompt_tokens_details?.cached_tokens,
      thoughtTokens: event.usage?.completion_tokens_details?.reasoning_tokens,
    });
    const piece = event.message ?? event.choices?.[0]?.delta;
    call.reply.think(piece?.reasoning_content ?? piece?.reasoning ?? piece?.thinking);
    call.reply.add(piece?.content);
    call.reply.end(event.done ? (event.done_reason ?? "stop") : event.choices?.[0]?.finish_reason);
  }
}

async function firstAnswer(call: ModelCall): Promise<Response> {
  if (call.provider.id !== "local") return sendToProvider(call, chatCompletionRequest(call));
  // Loading isn't answering: the time limit begins with the question.
  const engine = await engineOf(call);
  const isHeavy = hasImages(call) || call.inputText.length > longPromptLength;
  const limitMs = call.firstAnswerMs ?? (isHeavy ? heavyFirstAnswerMs : firstAnswerMs);
  const lateText = `${call.provider.name} timed out after ${limitMs / 1000}s waiting for initial response.`;
  return withTimeLimit(call, limitMs, lateText, async (limited) => {
    const answer = engine && (await askEngine(limited, engine));
    if (answer) return answer;
    return (await isOllama(limited)) ? askOllama(limited) : sendToLocalServer(limited, chatCompletionRequest(limited));
  });
}

/** For models of the owner's Ollama, also before that has answered for the first time. */
async function engineOf({ baseUrl, model, signal, onSlowLoad }: ModelCall): Promise<EngineAddress | null> {
  const ollamaAddress = ollamaAddressOf(localModelHost.getProfile().ollamaEndpoint);
  if (ollamaAddressOf(baseUrl) !== ollamaAddress) return null;
  const patience = setTimeout(() => onSlowLoad?.(), quickLoadMs);
  const contextTokens = localModelHost.resolveOptimalLocalNumCtx(model);
  return loadIntoEngine({ model, ollamaAddress, contextTokens, signal }).finally(() => clearTimeout(patience));
}

/**
 * Null where it refuses, as it does pictures of some models, or is gone: Ollama can still answer. What is too long
 * for the engine isn't for Ollama, which would leave out the beginning without a word.
 */
async function askEngine(call: ModelCall, { address, apiKey }: EngineAddress): Promise<Response | null> {
  const request = chatCompletionRequest({ ...call, baseUrl: `${address}/v1`, apiKey });
  const body = { ...request.body, chat_template_kwargs: { enable_thinking: false } };
  const response = await sendToProvider(call, { ...request, body }).catch(() => null);
  if (!response || response.ok) return response;
  const refusal = await refusalOf(call, response);
  if (isSizeRefusal(refusal.message)) throw refusal;
  return null;
}

function hasImages({ messages }: ModelCall): boolean {
  return messages.some(({ images }) => images.length > 0);
}

/** Many models take no pictures, and guess from the file's name what they show. */
function withoutImages({ images, text, ...message }: RequestMessage): RequestMessage {
  const note = "\n\n[You can't see the pictures of this message: you take none. If the owner asks about them, tell him so.]";
  return { ...message, images: [], text: images.length > 0 ? text + note : text };
}

/** Right after the start nobody has looked for the owner's Ollama yet, and a busy one counts as offline: so this asks. */
async function isOllama({ baseUrl, signal }: ModelCall): Promise<boolean> {
  const { ollamaEndpoint, ollamaOnline } = localModelHost.getProfile();
  const address = ollamaAddressOf(baseUrl);
  if (address.endsWith(":11434")) return true;
  if (address !== ollamaAddressOf(ollamaEndpoint)) return false;
  return ollamaOnline || (await listOllamaModels(address, "/api/tags", { signal })) !== null;
}

async function askOllama(call: ModelCall): Promise<Response> {
  const contextTokens = localModelHost.resolveOptimalLocalNumCtx(call.model);
  // It would leave out the beginning without a word, and answer what is left.
  if (estimateTokens(call.messages.at(-1)?.text ?? "") > contextTokens) throw new ProviderError(`${call.provider.name}: the message is longer than the context window of ${call.model}.`);
  const request = ollamaRequest(call);
  const response = await sendToLocalServer(call, { ...request, body: { ...request.body, think: false } });
  const isThinkRefused = response.status === 400 && /think/i.test(await response.clone().text());
  return isThinkRefused ? sendToProvider(call, request) : response;
}

function ollamaRequest({ baseUrl, apiKey, model, context, messages }: ModelCall): ProviderRequest {
  return {
    address: `${ollamaAddressOf(baseUrl)}/api/chat`,
    headers: authorization(apiKey),
    body: {
      model,
      stream: true,
      // The same for every caller: another size makes the server load the model anew.
      options: { num_ctx: localModelHost.resolveOptimalLocalNumCtx(model) },
      messages: [
        ...systemMessage(context),
        ...messages.map(({ role, text, images }) => ({ role, content: text, images: images.map(({ data }) => data) })),
      ],
    },
  };
}

function chatCompletionRequest({ provider, baseUrl, apiKey, model, context, messages, thinking }: ModelCall): ProviderRequest {
  return {
    address: `${baseUrl}/chat/completions`,
    headers: authorization(apiKey),
    body: {
      model,
      stream: true,
      stream_options: { include_usage: true },
      ...(thinking && provider.id !== "local" && { reasoning_effort: thinking }),
      messages: [...systemMessage(context), ...messages.map(toChatMessage)],
    },
  };
}

function toChatMessage({ role, text, images }: RequestMessage) {
  if (images.length === 0) return { role, content: text };
  const pictures = images.map(({ mediaType, data }) => ({
    type: "image_url", image_url: { url: `data:${mediaType};base64,${data}` },
  }));
  return { role, content: [...pictures, { type: "text", text }] };
}

function systemMessage(context: ModelCall["context"]) {
  const content = systemTextOf(context);
  return content ? [{ role: "system", content }] : [];
}

function authorization(apiKey: string): Record<string, string> {
  return apiKey ? { Authorization: `Bearer ${apiKey}` } : {};
}
