/*
 * Sends a clip of speech to the gateway as a WAV file inside a chat request, and resolves with the
 * words that the model has heard in it.
 */
import { z } from "zod";
import { geminiReplySchema } from "#models/clients/gemini.ts";
import { getAccountEmail } from "#platform/account-identity.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { float32SamplesToWavBase64 } from "./local-recogniser.ts";

const instruction =
  "Transcribe the exact spoken words in this audio clip into plain English text. Return ONLY the verbatim spoken words with no quotes, no commentary, " +
  "and no extra punctuation. If there is no clear human speech (only silence, clicks, or background noise), return an empty string.";

/** Rejects when the gateway doesn't answer as it should. */
export async function transcribeAudioViaCloudGateway(samples16k: Float32Array): Promise<string> {
  const result = await askGateway("/v1/ai/chat", {
    email: getAccountEmail(),
    body: {
      model: "gemini-3.5-flash-lite",
      payload: {
        contents: [{ role: "user", parts: [{ inlineData: { mimeType: "audio/wav", data: await float32SamplesToWavBase64(samples16k) } }, { text: instruction }] }],
        generationConfig: { maxOutputTokens: 4096, thinkingConfig: { thinkingLevel: "minimal" } },
      },
    },
  });
  if (!result.ok) throw new Error(result.error);
  const answer = z.record(z.string(), z.unknown()).parse(result.body);
  // The model's answer may stand under data, under geminiResponse, or be the reply itself; the
  // first that isn't null or undefined is taken.
  const { candidates } = geminiReplySchema.parse(answer["data"] ?? answer["geminiResponse"] ?? answer);
  const parts = candidates?.[0]?.content?.parts ?? [];
  // Parts marked as thought are the model's reasoning, not speech: "Hm." as a thought, then "Run"
  // and "the checks." give "Run the checks." Without any parts the transcript is empty, and
  // nothing is thrown.
  return parts.flatMap(({ text, thought }) => (text && !thought ? [text] : [])).join(" ").trim();
}
