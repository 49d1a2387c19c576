import { AutoTokenizer, StyleTextToSpeech2Model, type ProgressInfo } from "@huggingface/transformers";
import { reasonOf } from "#common/text/reason-of.ts";
import { renderUtterance, type KokoroParts } from "#common/voice/render-utterance.ts";
import type { KokoroWorkerMessage, KokoroWorkerRequest } from "./kokoro-messages.ts";
import { readModelsFromRepository } from "./model-runtime.ts";

const repository = "onnx-community/Kokoro-82M-v1.0-ONNX";
const voiceFiles = import.meta.glob<string>("../../../node_modules/kokoro-js/voices/[ab][fm]_*.bin", { query: "?url", import: "default" });

const voices = new Map<string, Promise<Float32Array>>();
let parts: Promise<KokoroParts> | undefined;

readModelsFromRepository();

self.addEventListener("message", async ({ data: { requestId, utterance } }: MessageEvent<KokoroWorkerRequest>) => {
  try {
    const wavBuffer = await renderUtterance(await (parts ??= load().catch(forgetFailure)), utterance);
    answer({ type: "audio", requestId, wavBuffer }, [wavBuffer]);
  } catch (error) {
    answer({ type: "error", requestId, message: reasonOf(error) });
  }
});

function answer(message: KokoroWorkerMessage, transfer: Transferable[] = []): void {
  self.postMessage(message, { transfer });
}

/** The next text tries again. */
function forgetFailure(error: unknown): never {
  parts = undefined;
  throw error;
}

async function load(): Promise<KokoroParts> {
  const [model, tokenizer] = await Promise.all([
    StyleTextToSpeech2Model.from_pretrained(repository, { dtype: "q8", device: "wasm", progress_callback: tellProgress }),
    AutoTokenizer.from_pretrained(repository),
  ]);
  return { model: model as StyleTextToSpeech2Model, tokenizer, readVoice };
}

function tellProgress(info: ProgressInfo): void {
  if (info.status === "progress" && info.file.endsWith(".onnx")) answer({ type: "status", kokoroProgress: Math.max(5, Math.round(info.progress)) });
}

function readVoice(id: string): Promise<Float32Array> {
  const known = voices.get(id);
  if (known) return known;
  const voice = fetchVoice(id);
  voices.set(id, voice);
  voice.catch(() => voices.delete(id));
  return voice;
}

async function fetchVoice(id: string): Promise<Float32Array> {
  const address = await voiceFiles[`../../../node_modules/kokoro-js/voices/${id}.bin`]?.();
  const response = address && (await fetch(address));
  if (!response || !response.ok) throw new Error(`The voice "${id}" could not be loaded.`);
  return new Float32Array(await response.arrayBuffer());
}
