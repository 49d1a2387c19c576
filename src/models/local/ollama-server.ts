import { z } from "zod";
import { request, type RequestOptions, type RequestResult } from "#platform/http/request.ts";

export const defaultOllamaAddress = "http://127.0.0.1:11434";

const modelListSchema = z.object({
  models: z.array(z.object({
    name: z.string().optional(), model: z.string().optional(), size: z.number().optional().catch(undefined),
    details: z.object({ family: z.string().optional() }).optional().catch(undefined),
  })).nullish(),
  /** So answer other model servers, which don't know the path. */
  error: z.undefined().optional(),
});

export interface ListedModel {
  name: string;
  /** What it takes on disk, where the server says so. */
  bytes?: number;
}

/** The server's base address for what the owner gave, which may be that of its OpenAI-compatible paths. */
export function ollamaAddressOf(address: string): string {
  return (address.trim() || defaultOllamaAddress).replace(/\/+$/, "").replace(/\/v1$/i, "");
}

export function isOnThisMachine(address: string): boolean {
  return /^https?:\/\/(127\.0\.0\.1|localhost)(:\d+)?$/i.test(address);
}

const chatAnswerSchema = z.object({ message: z.object({ content: z.string() }) });

export type SendRequest = (address: string, options: RequestOptions) => Promise<RequestResult>;

interface OllamaCall {
  method?: "GET" | "POST" | "DELETE";
  body?: object;
  signal?: AbortSignal;
  /** Makes the call in place of `request`. */
  send?: SendRequest;
}

/** One call to the owner's server. Never rejects. */
export function callOllama(address: string, path: string, { body, signal, send = request, ...call }: OllamaCall = {}) {
  return send(ollamaAddressOf(address) + path, {
    method: call.method ?? (body ? "POST" : "GET"),
    headers: { "Content-Type": "application/json" },
    body: body && JSON.stringify(body),
    signal,
    // The host reaches the server wherever it stands, and whatever pages that lets in.
    via: "host",
    isOwnersAddress: true,
  });
}

/** Other programs search texts with some models. These only measure them, and answer nobody. */
export function canAnswer(model: string, family = ""): boolean {
  return !/embed|\bbge\b|minilm|rerank|paraphrase-/i.test(model) && !/bert/i.test(family);
}

/** The server's installed models, or those in memory, as far as they can answer; null when no Ollama answers. */
export async function readOllamaModels(
  address: string, path: "/api/tags" | "/api/ps", call: OllamaCall = {},
): Promise<ListedModel[] | null> {
  const result = await callOllama(address, path, call);
  const list = result.ok ? modelListSchema.safeParse(await jsonOf(result.response)).data : null;
  if (!list) return null;
  return (list.models ?? []).flatMap(({ name, model, size, details }) => {
    const known = name || model || "";
    return known && canAnswer(known, details?.family) ? { name: known, bytes: size } : [];
  });
}

/** Only their names. */
export async function listOllamaModels(...question: Parameters<typeof readOllamaModels>): Promise<string[] | null> {
  const models = await readOllamaModels(...question);
  return models && models.map(({ name }) => name);
}

/** What the model says in an answer that isn't streamed; "" when it says nothing. */
export async function chatTextOf(response: Response): Promise<string> {
  return chatAnswerSchema.safeParse(await jsonOf(response)).data?.message.content.trim() ?? "";
}

const refusalSchema = z.object({ error: z.string() });

/** Why a call came to nothing, in the server's own words where it gives any. */
export async function refusalOf(result: Extract<RequestResult, { ok: false }>): Promise<string> {
  const said = result.reason === "status" ? refusalSchema.safeParse(await jsonOf(result.response)).data : undefined;
  return said?.error ?? result.error;
}

/** Null for an answer that is no JSON or breaks off. */
export function jsonOf(response: Response): Promise<unknown> {
  return response.json().catch(() => null);
}
