import { basename, dirname } from "node:path";
import { AutomaticSpeechRecognitionPipeline, AutoProcessor, AutoTokenizer, env, WhisperForConditionalGeneration } from "@huggingface/transformers";
import { hearSpeech } from "#common/voice/hear-speech.ts";
import { answerHost } from "./answer-host.ts";

/** More would make it slower on a busy machine, and hardly faster on another. */
const threads = 2;

const [modelFolder = ""] = process.argv.slice(2);
Object.assign(env, { localModelPath: dirname(modelFolder), allowRemoteModels: false, useFSCache: false });

let recogniser: Promise<AutomaticSpeechRecognitionPipeline> | undefined;

answerHost(async (samples: Float32Array) => hearSpeech(await (recogniser ??= load().catch(forgetFailure)), samples));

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
