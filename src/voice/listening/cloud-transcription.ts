import { geminiReplySchema } from "#models/clients/gemini.ts";
import { getAccountEmail } from "#platform/account-identity.ts";
import { request } from "#platform/http/request.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { toWavBase64 } from "./local-recogniser.ts";

const longestWaitMs = 20_000;
const instruction =
  "Transcribe the exact spoken words in this audio clip into plain English text. Return ONLY the verbatim spoken words with no quotes, no commentary, " +
  "and no extra punctuation. If there is no clear human speech (only silence, clicks, or background noise), return an empty string.";

/** Rejects when the gateway doesn't answer as it should. */
export async function transcribeAudioViaCloudGateway(samples16k: Float32Array): Promise<string> {
  const result = await request(`${BrandConfig.activeCloudGatewayUrl}/v1/ai/chat`, {
    method: "POST",
    headers: { "Content-Type": "application/json", "X-User-Email": getAccountEmail() },
    body: JSON.stringify({
      model: "gemini-3.5-flash-lite",
      payload: {
        contents: [{ role: "user", parts: [{ inlineData: { mimeType: "audio/wav", data: await toWavBase64(samples16k) } }, { text: instruction }] }],
        generationConfig: { maxOutputTokens: 4096, thinkingConfig: { thinkingLevel: "minimal" } },
      },
    }),
    firstByteMs: longestWaitMs,
    silenceMs: longestWaitMs,
  });
  if (!result.ok) throw new Error(result.error);
  const answer = (await result.response.json()) as Record<string, unknown>;
  const { candidates } = geminiReplySchema.parse(answer["data"] ?? answer["geminiResponse"] ?? answer);
  const parts = candidates?.[0]?.content?.parts ?? [];
  return parts.flatMap(({ text, thought }) => (text && !thought ? [text] : [])).join(" ").trim();
}
