/*
 * Sends a description to Gemini and returns the id of the stored voice, along with the model and
 * token counts where the answer has them. A failed connection, a refusal and an answer without an
 * id each end in a thrown error, while unreadable extras just fall away.
 */
import { z } from "zod";
import type { NewGeminiVoice } from "#common/operations/bot-operations.ts";

const newVoicePatienceMs = 120_000;
/**
 * A count of another kind, such as "12" or null, becomes undefined instead of failing the parse,
 * for by then the voice exists and its id must not be lost.
 */
const countSchema = z.number().optional().catch(undefined);
const createdSchema = z.object({
  id: z.string().min(1),
  model: z.string().optional().catch(undefined),
  usage: z.object({ total_input_tokens: countSchema, total_output_tokens: countSchema }).optional().catch(undefined),
});
const refusalSchema = z.object({ error: z.object({ message: z.string().min(1) }) });

/** Gemini makes a voice after a description, and keeps it in the owner's account: it answers the id by which it speaks. */
export async function createGeminiVoice({ botId, botName, prompt, baseVoice, geminiKey, address }: NewGeminiVoice) {
  const response = await fetch(`${address}/v1beta/voices`, {
    method: "POST",
    headers: { "Content-Type": "application/json", "x-goog-api-key": geminiKey },
    body: JSON.stringify({
      store: true, voice: { type: "prompted", display_name: botName || botId, prompted: { input: prompt, base_voice: baseVoice } },
    }),
    // The key is for this address alone.
    redirect: "error",
    signal: AbortSignal.timeout(newVoicePatienceMs),
  }).catch(() => {
    // A redirect ends here too, as does a timeout before the response begins, since both reject
    // the fetch.
    throw new Error("Gemini can't be reached. Check the connection.");
  });
  const answer: unknown = await response.json().catch(() => null);
  if (!response.ok) throw new Error(refusalSchema.safeParse(answer).data?.error.message ?? `Gemini answered with status ${response.status}.`);
  const { id: voiceId, model, usage } = createdSchema.parse(answer);
  return { voiceId, model, inputTokens: usage?.total_input_tokens, outputTokens: usage?.total_output_tokens };
}
