/*
 * Gives the page a function that speaks with kokoro-js inside the page itself, for comparison with
 * the studio's voice. It loads the model from the given repository, speaks once to warm up, and
 * times only the second sentence.
 */
import { env } from "@huggingface/transformers";
import { KokoroTTS } from "kokoro-js";
import runtimeCode from "../../node_modules/onnxruntime-web/dist/ort-wasm-simd-threaded.jsep.mjs?url";
import runtimeProgram from "../../node_modules/onnxruntime-web/dist/ort-wasm-simd-threaded.jsep.wasm?url";

declare global {
  interface Window {
    /** Loads the model, and gives back how long the sentence then takes until it could sound, in milliseconds. */
    speakInPage(repositories: string, sentence: string): Promise<number>;
  }
}

window.speakInPage = async (repositories, sentence) => {
  // Has to happen before the model is loaded, since the library reads these settings then. Without
  // them it would fetch from its usual host or take files from the browser's cache.
  Object.assign(env, { remoteHost: `${repositories}/`, allowLocalModels: false, useBrowserCache: false });
  Object.assign(env.backends.onnx.wasm ?? {}, { wasmPaths: { mjs: runtimeCode, wasm: runtimeProgram } });
  const voice = await KokoroTTS.from_pretrained("onnx-community/Kokoro-82M-v1.0-ONNX", { dtype: "fp32", device: "wasm" });
  // The first run also pays for what is only needed once, such as fetching the voice, and so stays
  // outside the measured time.
  await voice.generate("Hello.", { voice: "af_heart" });
  const start = performance.now();
  await voice.generate(sentence, { voice: "af_heart" });
  return performance.now() - start;
};
