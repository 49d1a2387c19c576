/*
 * Sets up a worker that speaks. It first points the library at the repository and its cache, then
 * hands `answerPage` a loader and `renderUtterance`. The loader brings the model and tokenizer
 * together and passes `readVoice` along, so a voice is fetched only when its ID is asked for.
 */
import { AutoTokenizer, StyleTextToSpeech2Model } from "@huggingface/transformers";
import { renderUtterance, type KokoroParts } from "#common/voice/render-utterance.ts";
import { voiceRepository } from "#common/voice/speech-models.ts";
import { answerPage, tellProgress } from "./answer-page.ts";
import { readModelsFromRepository } from "./model-runtime.ts";

/**
 * Lazy: each entry is a function that gives the address of a voice file, not its content.
 */
const voiceFiles = import.meta.glob<string>("../../../node_modules/kokoro-js/voices/[ab][fm]_*.bin", { query: "?url", import: "default" });

const voices = new Map<string, Promise<Float32Array>>();

readModelsFromRepository();
answerPage(load, renderUtterance);

async function load(): Promise<KokoroParts> {
  const [model, tokenizer] = await Promise.all([
    StyleTextToSpeech2Model.from_pretrained(voiceRepository, { dtype: "q8", device: "wasm", progress_callback: tellProgress }),
    AutoTokenizer.from_pretrained(voiceRepository),
  ]);
  return { model: model as StyleTextToSpeech2Model, tokenizer, readVoice };
}

function readVoice(id: string): Promise<Float32Array> {
  const known = voices.get(id);
  if (known) return known;
  const voice = fetchVoice(id);
  voices.set(id, voice);
  // Requests share one promise per ID, but a failed one is forgotten, so the next request fetches
  // again.
  voice.catch(() => voices.delete(id));
  return voice;
}

async function fetchVoice(id: string): Promise<Float32Array> {
  const address = await voiceFiles[`../../../node_modules/kokoro-js/voices/${id}.bin`]?.();
  const response = address && (await fetch(address));
  if (!response || !response.ok) throw new Error(`The voice "${id}" could not be loaded.`);
  return new Float32Array(await response.arrayBuffer());
}
