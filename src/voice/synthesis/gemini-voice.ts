/*
 * Sends a text with its style to Gemini in one request and returns the spoken answer as a WAV
 * blob. The answer is checked against speechSchema, its tokens are metered, and the raw samples
 * get a WAV header. A refused request or an answer of another shape rejects the promise, so the
 * caller has to be ready with another voice.
 */
import { z } from "zod";
import { lenient, refusalOf, sendToProvider } from "#models/clients/provider-request.ts";
import { accessTo } from "#models/clients/reach-provider.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { pcm16Base64ToWavBlob } from "./wav-shaping.ts";

const model = "gemini-3.8-flash-lite-tts";

const count = lenient(z.number());
/**
 * Each tuple takes exactly one item: an answer with no candidate, or with two parts, fails the
 * parse and throws. Usage may be absent, as the reads with ?. below allow.
 */
const speechSchema = z.object({
  candidates: z.tuple([
    z.object({ content: z.object({ parts: z.tuple([z.object({ inlineData: z.object({ mimeType: z.string(), data: z.string() }) })]) }) }),
  ]),
  usageMetadata: lenient(z.object({ promptTokenCount: count, candidatesTokenCount: count })),
});

export interface GeminiSpeech {
  text: string;
  voiceName: string;
  /** Speaks instead, where Gemini has made a voice for the bot. */
  lastingVoiceId?: string | undefined;
  /** Told to the model, not spoken. */
  style: string;
}

/** Speaks with the owner's own key: he pays for it. */
export async function renderWithGemini({ text, voiceName, lastingVoiceId, style }: GeminiSpeech, settings: AppSettings, firstAnswerMs: number): Promise<Blob> {
  const access = accessTo(settings, "gemini_byok", model);
  // The signal ends the whole exchange, not just the wait for its beginning: with firstAnswerMs at
  // 4000, it aborts after 8000.
  const response = await sendToProvider({ ...access, signal: AbortSignal.timeout(2 * firstAnswerMs), firstAnswerMs }, {
    address: `${access.baseUrl}/v1beta/models/${model}:generateContent`,
    headers: { "x-goog-api-key": access.apiKey },
    body: {
      contents: [{ role: "user", parts: [{ text: `Read this aloud. ${style}\n\n${text}` }] }],
      generationConfig: {
        responseModalities: ["AUDIO"],
        speechConfig: { voiceConfig: lastingVoiceId ? { voice: lastingVoiceId } : { prebuiltVoiceConfig: { voiceName } } },
      },
    },
  });
  if (!response.ok) throw await refusalOf(access, response);
  const { candidates: [{ content }], usageMetadata: usage } = speechSchema.parse(await response.json());
  // Metered before the sound is converted, so the tokens count even if the conversion fails.
  tokenUsageMeter.recordAuxiliaryUsage({
    provider: access.provider.id, model, inputTokens: usage?.promptTokenCount, outputTokens: usage?.candidatesTokenCount,
  });
  const [{ inlineData: { mimeType, data } }] = content.parts;
  // A type with "rate=24000" gives 24000. Without a rate, Number(undefined) is NaN, and || turns
  // that into undefined instead of handing on a broken sample rate.
  return pcm16Base64ToWavBlob(data, Number(/rate=(\d+)/.exec(mimeType)?.[1]) || undefined);
}
