/*
 * Puts one chat question to a local model and returns a successful answer in Ollama's form,
 * whichever server gave it. `askLocalModel` waits for a turn on the graphics processor and then
 * runs `askInSlot`, which callers already holding a slot use directly. That tries the engine first
 * and falls back to Ollama when there is no engine or no usable answer. The exception is a refusal
 * for size, which goes back to the caller as it came.
 */
import { z } from "zod";
import { request, type RequestResult } from "#platform/http/request.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { isSizeRefusal } from "../clients/size-refusal.ts";
import { withGpuSlot, type GpuSlotRequest } from "./gpu-slots.ts";
import { loadIntoEngine } from "./llama-cpp-engine.ts";
import { leavesNetwork } from "./leaves-network.ts";
import { callOllama, jsonOf } from "./ollama-server.ts";

/** A question in Ollama's form, whose answer comes as a whole. */
interface LocalQuestion {
  model: string;
  messages: { role: string; content: string; images?: string[] }[];
  format?: "json";
  /** Not before the answer. */
  think?: false;
  keep_alive?: string;
  /**
   * Ollama gets `num_ctx` with each question, whereas the engine gets it when the model is loaded.
   */
  options: { num_ctx: number; num_predict?: number; temperature?: number };
}

/**
 * Content may be null or absent and then becomes an empty answer, but a reply without any choice
 * doesn't pass and sends the question on to Ollama.
 */
const answerSchema = z.object({
  choices: z.array(z.object({ message: z.object({ content: z.string().nullish() }) })).min(1),
  usage: z.object({ prompt_tokens: z.number(), completion_tokens: z.number() }).partial().optional(),
});

/**
 * Asks the model where it runs: in the engine for sparse models, else in Ollama. The answer is in Ollama's form.
 * Rejects with a `GpuSlotError` when its turn never came.
 */
export function askLocalModel(address: string, question: LocalQuestion, slot: GpuSlotRequest): Promise<RequestResult> {
  return withGpuSlot(slot, () => askInSlot(address, question, slot.signal));
}

/** The same for who holds a slot already. */
export async function askInSlot(address: string, question: LocalQuestion, signal: AbortSignal | undefined): Promise<RequestResult> {
  const { model, options } = question;
  // Comes before loading and asking, so that under the local-only setting no part of the question
  // is sent out.
  if (isLocalOnly(loadSettings()) && leavesNetwork(address, model)) {
    return { ok: false, reason: "network", error: `${model} runs outside your own network, and the settings allow local models only.` };
  }
  const engine = await loadIntoEngine({ model, ollamaAddress: address, contextTokens: options.num_ctx, signal });
  const answer = engine && (await request(`${engine.address}/v1/chat/completions`, {
    method: "POST",
    headers: { "Content-Type": "application/json", Authorization: `Bearer ${engine.apiKey}` },
    body: JSON.stringify(inOpenAiForm(question)),
    signal,
    via: "host",
    isOwnersAddress: true,
  }));
  // Ollama would leave out the beginning without a word.
  if (answer && !answer.ok && answer.reason === "status" && isSizeRefusal(await answer.response.clone().text())) return answer;
  // No connection, another error status and an unreadable body all leave this undefined, and
  // Ollama gets the same question.
  const read = answer?.ok ? answerSchema.safeParse(await jsonOf(answer.response)).data : undefined;
  if (!read) return askOllama(address, question, signal);
  const message = { content: read.choices[0]?.message.content ?? "" };
  // Counts the engine didn't report are undefined and so drop out of the JSON.
  const counts = { prompt_eval_count: read.usage?.prompt_tokens, eval_count: read.usage?.completion_tokens };
  return { ok: true, response: Response.json({ message, ...counts }) };
}

async function askOllama(address: string, question: LocalQuestion, signal: AbortSignal | undefined): Promise<RequestResult> {
  const ask = (body: Partial<LocalQuestion>) => callOllama(address, "/api/chat", { body: { ...body, stream: false }, signal });
  // A 400 to a question with `think: false` leads to one more try without that field; any other
  // failure is returned at once.
  const answer = await ask(question);
  const { think, ...rest } = question;
  // Some models can't be told not to think first.
  return think === false && !answer.ok && answer.reason === "status" && answer.response.status === 400 ? ask(rest) : answer;
}

/**
 * `keep_alive` and `num_ctx` have no place in this form. Fields left undefined vanish in
 * `JSON.stringify`, so the engine's own defaults apply. A message with pictures becomes a list,
 * pictures first and text last; one without stays a plain string.
 */
function inOpenAiForm({ model, messages, format, think, options }: LocalQuestion): object {
  return {
    model,
    stream: false,
    max_tokens: options.num_predict,
    temperature: options.temperature,
    response_format: format && { type: "json_object" },
    chat_template_kwargs: think === false ? { enable_thinking: false } : undefined,
    messages: messages.map(({ role, content, images = [] }) => ({
      role,
      content: images.length === 0 ? content : [
        ...images.map((data) => ({ type: "image_url", image_url: { url: `data:image/png;base64,${data}` } })),
        { type: "text", text: content },
      ],
    })),
  };
}
