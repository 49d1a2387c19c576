import { z } from "zod";
import { request, type RequestOptions, type RequestResult } from "#platform/http/request.ts";

export const defaultOllamaAddress = "http://127.0.0.1:11434";

const modelListSchema = z.object({
  models: z.array(z.object({ name: z.string().optional(), model: z.string().optional() })).nullish(),
});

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

/** The names of its installed models, or of those in memory; null when the server doesn't answer. */
export async function listOllamaModels(
  address: string, path: "/api/tags" | "/api/ps", call: OllamaCall = {},
): Promise<string[] | null> {
  const result = await callOllama(address, path, call);
  const list = result.ok ? modelListSchema.safeParse(await jsonOf(result.response)).data : null;
  return list ? (list.models ?? []).map(({ name, model }) => name || model || "").filter(Boolean) : null;
}

/** What the model says in an answer that isn't streamed; "" when it says nothing. */
export async function chatTextOf(response: Response): Promise<string> {
  return chatAnswerSchema.safeParse(await jsonOf(response)).data?.message.content.trim() ?? "";
}

/** Null for an answer that is no JSON or breaks off. */
export function jsonOf(response: Response): Promise<unknown> {
  return response.json().catch(() => null);
}
