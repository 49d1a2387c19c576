import { z } from "zod";
import { anySignal } from "#common/any-signal.ts";
import { longestGpuWorkMs, withGpuSlot } from "#models/local/gpu-slots.ts";
import type { LocalHostProfile } from "#models/local/host-profile.ts";
import { isPassedOn } from "#models/local/leaves-network.ts";
import { loadIntoEngine, modelInEngine } from "#models/local/llama-cpp-engine.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { askLocalModel } from "#models/local/local-question.ts";
import { callOllama, jsonOf, listOllamaModels, ollamaAddressOf } from "#models/local/ollama-server.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { meterAnswer } from "./meter-answer.ts";
import type { RouterQuestion, RouterReply } from "./route-request.ts";

interface OllamaModelListing {
  /** In memory, so that they answer at once. */
  hotModels: string[];
  installedModels: string[];
  reachable: boolean;
}

interface RouterModelPick {
  modelId: string;
  isHot: boolean;
}

export interface LocalReasoner {
  /** Of its server. */
  address: string;
  pick: RouterModelPick | null;
}

const listingMs = 900;
const loadingMs = 60_000;
const keepLoaded = "5m";
/** They search, judge or read pictures, and answer no questions. */
const unfitModel = /embed|minilm|bge|rerank|guard|ocr|moondream/i;
const smallModel = /gemma4|e4b|3b|4b|7b|8b|9b/i;
const largeModel = /30b|32b|70b|72b/i;

const answerSchema = z.object({
  message: z.object({ content: z.string().optional() }).optional(),
  response: z.string().optional(),
  prompt_eval_count: z.number().optional(),
  eval_count: z.number().optional(),
});

/** The model on the owner's machine that can say where a message belongs. */
export async function findLocalReasoner(settings: AppSettings): Promise<LocalReasoner> {
  const { ollamaEndpoint, installedOllamaModels, activeOllamaModel } = localModelHost.getProfile();
  const { baseUrl, defaultModel } = settings.providers.local;
  const address = ollamaAddressOf(ollamaEndpoint || baseUrl);
  const { reachable, ...models } = await probeOllamaModels(address, installedOllamaModels);
  const preferredModel = activeOllamaModel || defaultModel;
  return { address, pick: reachable ? pickRouterOllamaModel({ ...models, preferredModel }) : null };
}

async function probeOllamaModels(address: string, knownModels: readonly string[]): Promise<OllamaModelListing> {
  const call = { signal: AbortSignal.timeout(listingMs) };
  const [engineModel, hotModels, installedModels] = await Promise.all([
    modelInEngine(),
    listOllamaModels(address, "/api/ps", call),
    knownModels.length > 0 ? [...knownModels] : listOllamaModels(address, "/api/tags", call),
  ]);
  const hot = engineModel ? [engineModel, ...(hotModels ?? [])] : hotModels;
  return { hotModels: hot ?? [], installedModels: installedModels ?? [], reachable: hot !== null };
}

export function pickRouterOllamaModel(
  { hotModels, installedModels, preferredModel }: Omit<OllamaModelListing, "reachable"> & { preferredModel: string },
): RouterModelPick | null {
  const isFit = (model: string) => model !== "" && !unfitModel.test(model) && !isPassedOn(model);
  const hot = hotModels.find(isFit) ?? null;
  if (hot) return { modelId: hot, isHot: true };
  const fit = installedModels.filter(isFit);
  const cold = fit.find((model) => smallModel.test(model) && !largeModel.test(model)) ?? fit[0];
  const modelId = cold ?? [preferredModel].find(isFit) ?? hotModels[0] ?? installedModels[0] ?? preferredModel;
  return modelId ? { modelId, isHot: modelId === hotModels[0] } : null;
}

export async function askOllamaRouter(
  address: string, model: string, { systemPrompt, userPrompt, signal, longestAnswer = 96 }: RouterQuestion, limitMs: number,
): Promise<RouterReply | null> {
  const limit = AbortSignal.timeout(limitMs);
  const slot = { callerLabel: "intent_router", signal: anySignal(limit, signal), leaseMaxHoldMs: limitMs };
  const result = await askLocalModel(address, {
    model,
    format: "json",
    think: false,
    keep_alive: keepLoaded,
    // The same context size as for the chat: another one makes the server load the model anew.
    options: { num_predict: longestAnswer, num_ctx: localModelHost.resolveOptimalLocalNumCtx(model) },
    messages: [{ role: "system", content: systemPrompt }, { role: "user", content: userPrompt }],
  }, slot).catch(() => null);
  const answer = result?.ok ? answerSchema.safeParse(await jsonOf(result.response)).data : undefined;
  const raw = (answer?.message?.content || answer?.response || "").trim();
  if (!raw) return null;
  meterAnswer("local", model, { systemPrompt, userPrompt, raw }, answer?.prompt_eval_count, answer?.eval_count);
  return { raw, modelLabel: `ollama:${model}` };
}

/**
 * Loads the local model in the background, so that the next message need not go to the cloud. Where a local model has
 * the chat, that one is about to be loaded.
 */
export function warmRouterOllamaModel(settings: AppSettings): void {
  if (settings.activeProvider === "local" || !canLoadModel(localModelHost.getProfile())) return;
  const slot = { priority: "P2", callerLabel: "router_warm_up", leaseMaxHoldMs: longestGpuWorkMs } as const;
  withGpuSlot(slot, () => loadLocalReasoner(settings)).catch(() => {});
}

async function loadLocalReasoner(settings: AppSettings): Promise<void> {
  const { address, pick } = await findLocalReasoner(settings);
  if (!pick || pick.isHot) return;
  const { modelId: model } = pick;
  const options = { num_ctx: localModelHost.resolveOptimalLocalNumCtx(model) };
  if (await loadIntoEngine({ model, ollamaAddress: address, contextTokens: options.num_ctx })) return;
  await callOllama(address, "/api/generate", {
    signal: AbortSignal.timeout(loadingMs),
    body: { model, prompt: "", keep_alive: keepLoaded, options },
  });
}

function canLoadModel({ estimatedVramGb, thermal }: LocalHostProfile): boolean {
  return estimatedVramGb >= 6 && thermal.thermalState !== "hot" && !thermal.autoThrottledByHeat && thermal.gpuTempC < 78;
}
