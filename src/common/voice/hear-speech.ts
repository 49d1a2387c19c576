import type { AutomaticSpeechRecognitionPipeline } from "@huggingface/transformers";
import { sampleRate } from "./speech-models.ts";

/** The model takes 30 seconds at once; longer speech goes in pieces that overlap. */
const longestPiece = 30 * sampleRate;
const inPieces = { chunk_length_s: 30, stride_length_s: 5 };
/** Nobody speaks faster. In noise the model may repeat itself, and whoever speaks next would wait for that. */
const tokensASecond = 10;

/** What is said in the samples, in the host's process as in the page's worker. */
export async function hearSpeech(recogniser: AutomaticSpeechRecognitionPipeline, samples: Float32Array): Promise<string> {
  const max_new_tokens = 20 + Math.ceil((tokensASecond * Math.min(samples.length, longestPiece)) / sampleRate);
  const heard = await recogniser(samples, { max_new_tokens, ...(samples.length > longestPiece && inPieces) });
  return [heard].flat().map(({ text }) => text).join(" ").trim();
}
