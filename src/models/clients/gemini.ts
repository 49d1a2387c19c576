/*
 * Translates between the app's calls and Gemini's format, and streams a reply with the owner's
 * key. The request builder and the readers for text, thoughts and counts stand apart from the
 * sending, because the managed gateway uses the same ones on its own transport. In a stream each
 * event is a small reply of its own: it is checked for a block, then its thoughts, text, counts
 * and finish reason go into `call.reply` in that order.
 */
import { z } from "zod";
import { normalizeGeminiModel } from "./gemini-models.ts";
import { systemTextOf, type ModelCall } from "./model-call.ts";
import { lenient, ProviderError, readReplyEvents, refusalOf, sendToProvider } from "./provider-request.ts";

const count = lenient(z.number());

export const geminiReplySchema = z.object({
  candidates: lenient(z.array(z.object({
    content: lenient(z.object({
      parts: lenient(z.array(z.object({ text: lenient(z.string()), thought: lenient(z.boolean()) }))),
    })),
    finishReason: lenient(z.string()),
  }))),
  usageMetadata: lenient(z.object({
    promptTokenCount: count,
    cachedContentTokenCount: count,
    candidatesTokenCount: count,
    thoughtsTokenCount: count,
  })),
  promptFeedback: lenient(z.object({ blockReason: lenient(z.string()) })),
});

type GeminiReply = z.infer<typeof geminiReplySchema>;

/** Gemini with the owner's own key. */
export async function streamGemini(call: ModelCall): Promise<void> {
  const { baseUrl, apiKey, model, reply, provider } = call;
  // With `alt=sse` the pieces come as server-sent events, which the event reader needs; otherwise
  // Gemini streams one long JSON array.
  const response = await sendToProvider(call, {
    address: `${baseUrl}/v1beta/models/${normalizeGeminiModel(model)}:streamGenerateContent?alt=sse`,
    headers: { "x-goog-api-key": apiKey },
    body: toGeminiRequest(call),
  });
  if (!response.ok) throw await refusalOf(call, response);
  for await (const part of readReplyEvents(call, response, geminiReplySchema)) {
    const { blockReason } = part.promptFeedback ?? {};
    // A blocked prompt comes with a good status and no candidates. Without this check it would
    // look like an empty answer.
    if (blockReason) throw new ProviderError(`${provider.name} refused the request (${blockReason}).`);
    reply.think(geminiThoughtsOf(part));
    reply.add(geminiTextOf(part));
    reply.count(geminiCountsOf(part));
    reply.end(part.candidates?.[0]?.finishReason);
  }
}

/**
 * Gemini calls the assistant `model`, and takes the system text outside the messages. Pictures
 * stand before the text of their message, and an empty system text is left out altogether.
 */
export function toGeminiRequest({ messages, context, thinking }: ModelCall) {
  const system = systemTextOf(context);
  return {
    contents: messages.map(({ role, text, images }) => ({
      role: role === "assistant" ? "model" : "user",
      parts: [...images.map(({ mediaType, data }) => ({ inlineData: { mimeType: mediaType, data } })), { text }],
    })),
    systemInstruction: system ? { parts: [{ text: system }] } : undefined,
    // A step of a task is a small decision that the owner waits for, while a plan can be long.
    generationConfig: { maxOutputTokens: 32_768, thinkingConfig: thinkingOf(thinking) },
  };
}

function thinkingOf(level: ModelCall["thinking"]) {
  // Without a chosen level the model still thinks a little, but its thoughts aren't asked for, so
  // none are shown.
  return level ? { thinkingLevel: level, includeThoughts: true } : { thinkingLevel: "low" };
}

export function geminiTextOf(reply: GeminiReply): string {
  // Thoughts and answer come mixed in one list, told apart by a flag. Parts "Hm" (thought) and
  // "Yes" give "Yes" here and "Hm" in `geminiThoughtsOf`, so no part lands in both.
  return partsOf(reply).map(({ text = "", thought }) => (thought ? "" : text)).join("");
}

export function geminiThoughtsOf(reply: GeminiReply): string {
  return partsOf(reply).map(({ text = "", thought }) => (thought ? text : "")).join("");
}

function partsOf({ candidates }: GeminiReply) {
  // One candidate is read. An event that carries just counts has none, and gives an empty list and
  // so empty text.
  return candidates?.[0]?.content?.parts ?? [];
}

/** Thoughts are paid for like the reply. */
export function geminiCountsOf({ usageMetadata: usage }: GeminiReply) {
  const { candidatesTokenCount, thoughtsTokenCount = 0 } = usage ?? {};
  // 120 tokens of answer and 300 of thoughts make 420. While the answer's count is missing the sum
  // stays undefined, even if thoughts are counted, since a part of it would pass for the exact
  // number.
  return {
    exactInputTokens: usage?.promptTokenCount,
    exactOutputTokens: candidatesTokenCount === undefined ? undefined : candidatesTokenCount + thoughtsTokenCount,
    cachedInputTokens: usage?.cachedContentTokenCount,
    thoughtTokens: usage?.thoughtsTokenCount,
  };
}
