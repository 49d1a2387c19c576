/*
 * Renders utterances to audio bytes for the host, in a process of its own. The model and its
 * tokenizer load with the first utterance and stay in memory, while a voice is read from the
 * kokoro-js package when an utterance first needs it. Both are kept as promises, so requests that
 * overlap share one load, and a failed one is forgotten.
 */
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { availableParallelism } from "node:os";
import { basename, dirname, join } from "node:path";
import { AutoTokenizer, env, StyleTextToSpeech2Model } from "@huggingface/transformers";
import { renderUtterance, type KokoroParts } from "#common/voice/render-utterance.ts";
import type { Utterance } from "#common/voice/utterance.ts";
import { answerHost } from "./answer-host.ts";

/** More make it hardly faster. */
const mostThreads = 8;
/** On a busy machine, threads that wait for each other would keep the others from their turn. */
const withoutBusyWaiting = { session: { intra_op: { allow_spinning: "0" } } };

const [modelFolder = "", weights] = process.argv.slice(2);
const voicesFolder = join(dirname(createRequire(import.meta.url).resolve("kokoro-js")), "../voices");

// The library looks for a model by name below `localModelPath`, so the folder is split: its parent
// goes here, its last part to `load`.
Object.assign(env, { localModelPath: dirname(modelFolder), allowRemoteModels: false, useFSCache: false });

const voices = new Map<string, Promise<Float32Array>>();
let parts: Promise<KokoroParts> | undefined;

answerHost(async (utterance: Utterance) => new Uint8Array(await renderUtterance(await (parts ??= load().catch(forgetFailure)), utterance)));

/** The next text tries again. */
function forgetFailure(error: unknown): never {
  parts = undefined;
  throw error;
}

async function load(): Promise<KokoroParts> {
  const model = basename(modelFolder);
  const [loaded, tokenizer] = await Promise.all([
    StyleTextToSpeech2Model.from_pretrained(model, {
      dtype: weights === "fp32" ? "fp32" : "q8",
      device: "cpu",
      session_options: { intraOpNumThreads: Math.min(mostThreads, availableParallelism()), extra: withoutBusyWaiting },
    }),
    AutoTokenizer.from_pretrained(model),
  ]);
  return { model: loaded as StyleTextToSpeech2Model, tokenizer, readVoice };
}

function readVoice(id: string): Promise<Float32Array> {
  const known = voices.get(id);
  if (known) return known;
  // A Float32Array made from the Buffer itself would turn each byte into a number. The copy has
  // memory of its own from offset 0, in which four bytes are read as one float.
  const voice = readFile(join(voicesFolder, `${id}.bin`)).then((file) => new Float32Array(new Uint8Array(file).buffer));
  voices.set(id, voice);
  voice.catch(() => voices.delete(id));
  return voice;
}
