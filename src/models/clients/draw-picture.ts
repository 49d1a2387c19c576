/*
 * Asks a Gemini image model for one picture and hands it back as a data URL, which can be shown
 * without another request. It is a single request without a stream, and it goes past the chat's
 * reply object, so the tokens are entered in the meter here.
 */
import { z } from "zod";
import type { AppSettings } from "#settings/app-settings.ts";
import { tokenUsageMeter } from "../metering/token-usage-meter.ts";
import { lenient, ProviderError, refusalOf, sendToProvider } from "./provider-request.ts";
import { accessTo } from "./reach-provider.ts";

const model = "gemini-3.1-flash-lite-image";
const patienceMs = 120_000;

const count = lenient(z.number());
const drawnSchema = z.object({
  candidates: lenient(z.array(z.object({
    content: lenient(z.object({
      parts: lenient(z.array(z.object({ inlineData: lenient(z.object({ mimeType: z.string().startsWith("image/"), data: z.string() })) }))),
    })),
  }))),
  usageMetadata: lenient(z.object({ promptTokenCount: count, candidatesTokenCount: count })),
});

/** Draws with the owner's own key: he pays for it. Answers an inline picture, or rejects with what keeps it from one. */
export async function drawPicture(description: string, settings: AppSettings, aspectRatio: "1:1" | "16:9" = "1:1"): Promise<string> {
  const access = accessTo(settings, "gemini_byok", model);
  // No signal is passed, so a caller can't stop the drawing; the time limit for the first answer
  // is what bounds the wait.
  const response = await sendToProvider({ ...access, signal: undefined, firstAnswerMs: patienceMs }, {
    address: `${access.baseUrl}/v1beta/models/${model}:generateContent`,
    headers: { "x-goog-api-key": access.apiKey },
    body: {
      contents: [{ role: "user", parts: [{ text: description }] }],
      generationConfig: { responseModalities: ["IMAGE"], imageConfig: { aspectRatio } },
    },
  });
  if (!response.ok) throw await refusalOf(access, response);
  // A body that doesn't fit the schema rejects here, before anything is metered.
  const { candidates = [], usageMetadata: usage } = drawnSchema.parse(await response.json());
  // Metered before the picture is looked for, because a reply without one has used tokens too.
  tokenUsageMeter.recordAuxiliaryUsage({
    provider: access.provider.id, model, inputTokens: usage?.promptTokenCount, outputTokens: usage?.candidatesTokenCount,
  });
  // The model may put words beside the picture. With a text part first and an inline picture
  // second, the second is taken; other candidates are not looked at.
  const picture = candidates[0]?.content?.parts?.find(({ inlineData }) => inlineData)?.inlineData;
  if (!picture) throw new ProviderError(`${access.provider.name} has drawn nothing. Describe it in other words.`);
  return `data:${picture.mimeType};base64,${picture.data}`;
}
