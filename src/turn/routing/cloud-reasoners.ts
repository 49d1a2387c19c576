import { z } from "zod";
import { anySignal } from "#common/any-signal.ts";
import { askReviewer } from "#models/clients/ask-reviewer.ts";
import { geminiCountsOf, geminiReplySchema, geminiTextOf } from "#models/clients/gemini.ts";
import { request } from "#platform/http/request.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { chosenModel, isLocalOnly } from "#settings/chosen-model.ts";
import { providerAddress } from "#settings/provider-address.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { meterAnswer } from "./meter-answer.ts";
import type { RouterQuestion, RouterReply } from "./route-request.ts";

const answerMs = 3200;
const shortestKey = 15;
const geminiModel = "gemini-3.5-flash-lite";

/** Small models for a question of one word, in the order in which they are asked. */
const quickModels: readonly (readonly [id: ProviderId, model: string])[] = [
  ["groq", "llama-3.1-8b-instant"],
  ["openai", "gpt-4o-mini"],
  ["openrouter", "google/gemini-3.5-flash-lite"],
  ["deepseek", "deepseek-chat"],
];

/** They would use up so short an answer for their thoughts, and OpenAI's refuse the limit itself. */
const thinkingModel = /(?:^|\/)(?:o\d|gpt-[5-9])|reason|think|(?<![a-z])r1(?![a-z\d])/i;

const completionSchema = z.object({
  choices: z.array(z.object({ message: z.object({ content: z.string() }) })),
  usage: z.object({ prompt_tokens: z.number(), completion_tokens: z.number() }).optional().catch(undefined),
});

/** The first provider that the owner has a key for, and that answers. Null also where nothing may go to the cloud. */
export async function askCloudRouter(question: RouterQuestion, settings: AppSettings): Promise<RouterReply | null> {
  if (isLocalOnly(settings)) return null;
  return (await askGeminiRouter(question, settings)) ?? askOpenAiCompatibleRouter(question, settings);
}

/** A small model, or the one that has the chat where there is none, or where it refuses. After a slow one, another would be too late as well. */
export async function askAnyCloudModel(question: RouterQuestion, settings: AppSettings): Promise<string | null> {
  const inTime = { ...question, signal: anySignal(AbortSignal.timeout(answerMs), question.signal) };
  return (await askCloudRouter(inTime, settings))?.raw ?? askOwnProvider(inTime, settings);
}

async function askOwnProvider({ systemPrompt, userPrompt, signal }: RouterQuestion, settings: AppSettings): Promise<string | null> {
  if (isLocalOnly(settings) || signal?.aborted) return null;
  const { provider, model } = chosenModel(settings);
  const answer = await askReviewer({
    provider,
    model,
    system: systemPrompt,
    prompt: userPrompt,
    // Claude thinks only where it is told how long, and then for longer than anybody waits for this.
    thinkingLevel: provider === "claude" ? undefined : "low",
    patienceMs: 0,
    signal,
  });
  return answer.ok ? answer.text : null;
}

async function askGeminiRouter(question: RouterQuestion, settings: AppSettings): Promise<RouterReply | null> {
  const apiKey = usableKey(settings, "gemini_byok") || usableKey(settings, "gemini");
  if (!apiKey) return null;
  const address = `${providerAddress("gemini_byok", settings.providers.gemini_byok.baseUrl)}/v1beta/models/${geminiModel}:generateContent`;
  const answer = await post(address, { "x-goog-api-key": apiKey }, question.signal, {
    systemInstruction: { parts: [{ text: question.systemPrompt }] },
    contents: [{ role: "user", parts: [{ text: question.userPrompt }] }],
    generationConfig: {
      responseMimeType: "application/json",
      maxOutputTokens: 1024,
      thinkingConfig: { thinkingLevel: "minimal" },
    },
  });
  const { data } = geminiReplySchema.safeParse(answer);
  const raw = data ? geminiTextOf(data).trim() : "";
  if (!data || !raw) return null;
  const { exactInputTokens, exactOutputTokens } = geminiCountsOf(data);
  meterAnswer("gemini_byok", geminiModel, { ...question, raw }, exactInputTokens, exactOutputTokens);
  return { raw, modelLabel: `byok:${geminiModel}` };
}

async function askOpenAiCompatibleRouter(question: RouterQuestion, settings: AppSettings): Promise<RouterReply | null> {
  const [id, quickModel] = quickModels.find(([provider]) => usableKey(settings, provider)) ?? [];
  if (!id || !quickModel || question.signal?.aborted) return null;
  const chosen = settings.providers[id].defaultModel.trim();
  // What the catalogue proposes for chats is slow here, and nobody chose it.
  const isQuick = chosen !== "" && chosen !== ProviderCatalog[id].defaultModel && !thinkingModel.test(chosen);
  const model = isQuick ? chosen : quickModel;
  const headers = { Authorization: `Bearer ${usableKey(settings, id)}` };
  const answer = await post(`${providerAddress(id, settings.providers[id].baseUrl)}/chat/completions`, headers, question.signal, {
    model,
    max_tokens: question.longestAnswer ?? 160,
    response_format: { type: "json_object" },
    messages: [{ role: "system", content: question.systemPrompt }, { role: "user", content: question.userPrompt }],
  });
  const { data } = completionSchema.safeParse(answer);
  const raw = data?.choices[0]?.message.content.trim();
  if (!raw) return null;
  meterAnswer(id, model, { ...question, raw }, data?.usage?.prompt_tokens, data?.usage?.completion_tokens);
  return { raw, modelLabel: `byok:${id}/${model}` };
}

/** "" for a key that is too short to be one. */
function usableKey(settings: AppSettings, id: ProviderId): string {
  const apiKey = settings.providers[id].apiKey.trim();
  return apiKey.length >= shortestKey ? apiKey : "";
}

/** The answer's JSON, or null. */
async function post(
  address: string, headers: Record<string, string>, signal: AbortSignal | undefined, body: object,
): Promise<unknown> {
  const limit = AbortSignal.timeout(answerMs);
  const result = await request(address, {
    method: "POST",
    headers: { "Content-Type": "application/json", ...headers },
    body: JSON.stringify(body),
    signal: anySignal(limit, signal),
    via: "host",
    isOwnersAddress: true,
  });
  return result.ok ? result.response.json().catch(() => null) : null;
}
