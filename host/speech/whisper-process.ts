import { basename, dirname } from "node:path";
import { AutomaticSpeechRecognitionPipeline, AutoProcessor, AutoTokenizer, env, WhisperForConditionalGeneration } from "@huggingface/transformers";
import { answerHost } from "./answer-host.ts";

/** The model takes 30 seconds at once; longer speech goes in pieces that overlap. */
const longestPiece = 30 * 16_000;
const inPieces = { chunk_length_s: 30, stride_length_s: 5 };
/** More would make it slower on a busy machine, and hardly faster on another. */
const threads = 2;

const [modelFolder = ""] = process.argv.slice(2);
Object.assign(env, { localModelPath: dirname(modelFolder), allowRemoteModels: false, useFSCache: false });

let recogniser: Promise<AutomaticSpeechRecognitionPipeline> | undefined;

answerHost(async (samples: Float32Array) => {
  const hear = await (recogniser ??= load().catch(forgetFailure));
  const heard = await hear(samples, samples.length > longestPiece ? inPieces : {});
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
