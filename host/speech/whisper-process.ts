import { basename, dirname } from "node:path";
import { AutomaticSpeechRecognitionPipeline, AutoProcessor, AutoTokenizer, env, WhisperForConditionalGeneration } from "@huggingface/transformers";
import { answerHost } from "./answer-host.ts";

const sampleRate = 16_000;
/** The model takes 30 seconds at once; longer speech goes in pieces that overlap. */
const longestPiece = 30 * sampleRate;
const inPieces = { chunk_length_s: 30, stride_length_s: 5 };
/** Nobody speaks faster. In noise the model may repeat itself, and whoever speaks next would wait for that. */
const tokensASecond = 10;
/** More would make it slower on a busy machine, and hardly faster on another. */
const threads = 2;

const [modelFolder = ""] = process.argv.slice(2);
Object.assign(env, { localModelPath: dirname(modelFolder), allowRemoteModels: false, useFSCache: false });

let recogniser: Promise<AutomaticSpeechRecognitionPipeline> | undefined;

answerHost(async (samples: Float32Array) => {
  const hear = await (recogniser ??= load().catch(forgetFailure));
  const max_new_tokens = 20 + Math.ceil((tokensASecond * Math.min(samples.length, longestPiece)) / sampleRate);
  const heard = await hear(samples, { max_new_tokens, ...(samples.length > longestPiece && inPieces) });
  return [heard].flat().map(({ text }) => text).join(" ").trim();
});

/** The next request tries again. */
function forgetFailure(error: unknown): never {
  recogniser = undefined;
  throw error;
}

async function load(): Promise<AutomaticSpeechRecognitionPipeline> {
  const name = basename(modelFolder);
  const [model, tokenizer, processor] = await Promise.all([
    WhisperForConditionalGeneration.from_pretrained(name, { device: "cpu", dtype: "q8", session_options: { intraOpNumThreads: threads } }),
    AutoTokenizer.from_pretrained(name),
    AutoProcessor.from_pretrained(name),
  ]);
  return new AutomaticSpeechRecognitionPipeline({ task: "automatic-speech-recognition", model, tokenizer, processor });
}
