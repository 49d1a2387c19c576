/*
 * Puts a council seat's question to an Ollama server and turns whatever comes back into a
 * `CouncilLegCallResult`. The local server is asked inside a GPU slot, after loading the model
 * first if it is to be unloaded again; any other backend is asked straight away over HTTP. Both
 * ways run through `limited`, which owns the timer and sorts the outcome into done, empty, failed,
 * timed out or cancelled.
 */
import { z } from "zod";
import { anySignal } from "#common/any-signal.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { stripThinkBlocks } from "#common/text/tagged-blocks.ts";
import { longestGpuWorkMs, withGpuSlot } from "#models/local/gpu-slots.ts";
import { loadIntoEngine, unloadEngine } from "#models/local/llama-cpp-engine.ts";
import { askInSlot } from "#models/local/local-question.ts";
import { callOllama, jsonOf } from "#models/local/ollama-server.ts";
import type { RequestResult } from "#platform/http/request.ts";
import type { CouncilTarget } from "../council-types.ts";
import { answerTokensOf, usualContextTokens } from "./council-prompts.ts";

export interface SeatMessage {
  role: "system" | "user" | "assistant";
  content: string;
}

interface OllamaQuestion {
  target: CouncilTarget;
  /** The server's base address. */
  address: string;
  messages: readonly SeatMessage[];
  format?: "json";
  signal?: AbortSignal;
  /** The model is in memory now, and begins to read. */
  onLoaded?: () => void;
}

/** What a seat's call came to. */
export interface CouncilLegCallResult {
  ok: boolean;
  text: string;
  status: "done" | "error" | "cancelled";
  /** Missing for an answer without a text. */
  error?: string;
}

const longestContextTokens = 32_768;
const localAnswerMs = 120_000;
const lanAnswerMs = 90_000;
const loadingMs = 300_000;

/**
 * Chat answers carry `message.content`, answers from `/api/generate` carry `response`. As both are
 * optional, an object with neither still parses and ends up as an empty text.
 */
const answerSchema = z.object({ message: z.object({ content: z.string() }).optional(), response: z.string().optional() });

/**
 * One shared object stands for each cancelled call, so callers mustn't change it.
 */
export const cancelled: CouncilLegCallResult = { ok: false, text: "", status: "cancelled", error: "Cancelled" };

export function failed(error: string): CouncilLegCallResult {
  return { ok: false, text: "", status: "error", error };
}

/** Asks a model on the owner's Ollama. Never rejects. */
export async function runOllamaCouncilLeg(question: OllamaQuestion): Promise<CouncilLegCallResult> {
  const { target, address, messages, format, signal, onLoaded } = question;
  const { modelId: model, backend, unloadAfterReview, contextWindowTokens = usualContextTokens } = target;
  // The window is capped: a target with 131,072 tokens is asked with 32,768, while one with 8,192
  // keeps its 8,192.
  const options = { num_ctx: Math.min(longestContextTokens, contextWindowTokens), num_predict: answerTokensOf(target) };
  // Thinking first, a small model would have no time left for its answer.
  const body = { model, format, think: false as const, keep_alive: unloadAfterReview ? "0" : "5m", options, messages: [...messages] };

  // No slot is taken and no load is awaited here, so `onLoaded` fires before the request goes out.
  if (backend !== "local_ollama") {
    onLoaded?.();
    return limited(lanAnswerMs, signal, (inTime) => callOllama(address, "/api/chat", { body: { ...body, stream: false }, signal: inTime }));
  }
  const slot = { priority: "P2", callerLabel: "plan_review", signal, leaseMaxHoldMs: longestGpuWorkMs } as const;
  try {
    return await withGpuSlot(slot, async () => {
      if (unloadAfterReview) await load(address, model, options.num_ctx, signal);
      onLoaded?.();
      // The 120 s begin only here, so waiting for the slot doesn't use them up.
      const answer = await limited(localAnswerMs, signal, (inTime) => askInSlot(address, body, inTime));
      // Not awaited, so the answer needn't wait until the memory is free.
      if (unloadAfterReview) void unloadEngine();
      return answer;
    });
  } catch (error) {
    return signal?.aborted ? cancelled : failed(reasonOf(error));
  }
}

/** A large model takes minutes to load, which is no part of its time for the answer. */
async function load(address: string, model: string, contextTokens: number, signal: AbortSignal | undefined): Promise<void> {
  const inTime = anySignal(AbortSignal.timeout(loadingMs), signal);
  if (await loadIntoEngine({ model, ollamaAddress: address, contextTokens, signal: inTime })) return;
  // Reached when the engine didn't take the model. An empty prompt makes Ollama load it without
  // writing anything. `num_ctx` must equal that of the question, or Ollama would load the model a
  // second time.
  await callOllama(address, "/api/generate", { body: { model, prompt: "", keep_alive: "2m", options: { num_ctx: contextTokens } }, signal: inTime });
}

async function limited(
  limitMs: number, signal: AbortSignal | undefined, ask: (signal: AbortSignal) => Promise<RequestResult>,
): Promise<CouncilLegCallResult> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), limitMs);
  try {
    const result = await ask(anySignal(limit.signal, signal));
    // An answer that broke off reads like an empty one.
    const said = result.ok ? answerSchema.safeParse(await jsonOf(result.response)).data : undefined;
    // The order counts: an abort also leaves a failed or empty result behind, so the caller's
    // cancel is looked for first, then the time limit, and only then the request's own error.
    if (signal?.aborted) return cancelled;
    if (limit.signal.aborted) return failed(`No answer within ${limitMs / 1000} s.`);
    if (!result.ok) return failed(result.reason === "status" ? `HTTP ${result.response.status}` : result.error || "Ollama unreachable");
    // `||` rather than `??`, so that an empty `content` still gives way to `response`. An answer
    // of nothing but thinking becomes "" here and is returned as an error without a message.
    const text = stripThinkBlocks(said?.message?.content || said?.response || "").trim();
    return text ? { ok: true, text, status: "done" } : { ok: false, text, status: "error" };
  } finally {
    clearTimeout(timer);
  }
}
