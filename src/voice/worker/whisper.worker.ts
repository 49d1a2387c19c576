/*
 * Sets up a worker that turns speech into text. The runtime and cache are configured first, then
 * `answerPage` gets the loader and `hearSpeech`, which works with the pipeline built here.
 */
import { AutomaticSpeechRecognitionPipeline, AutoProcessor, AutoTokenizer, WhisperForConditionalGeneration } from "@huggingface/transformers";
import { hearSpeech } from "#common/voice/hear-speech.ts";
import { recogniserRepository } from "#common/voice/speech-models.ts";
import { answerPage, tellProgress } from "./answer-page.ts";
import { readModelsFromRepository } from "./model-runtime.ts";

readModelsFromRepository();
answerPage(load, hearSpeech);

async function load(): Promise<AutomaticSpeechRecognitionPipeline> {
  // The three parts load side by side; only the model, which has the large files, reports
  // progress.
  const [model, tokenizer, processor] = await Promise.all([
    WhisperForConditionalGeneration.from_pretrained(recogniserRepository, { dtype: "q8", device: "wasm", progress_callback: tellProgress }),
    AutoTokenizer.from_pretrained(recogniserRepository),
    AutoProcessor.from_pretrained(recogniserRepository),
  ]);
  return new AutomaticSpeechRecognitionPipeline({ task: "automatic-speech-recognition", model, tokenizer, processor });
}
