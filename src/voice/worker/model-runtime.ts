/*
 * Sets the library's global `env` before a model is loaded: where files come from, where they are
 * kept and which runtime executes them. Downloads pass through `customCache`, which keeps them in
 * `modelCache` by address.
 */
import { env } from "@huggingface/transformers";
import { publicModelRepositories } from "#common/voice/speech-models.ts";
import { modelCache } from "./model-cache.ts";
import runtimeCode from "../../../node_modules/onnxruntime-web/dist/ort-wasm-simd-threaded.mjs?url";
import runtimeProgram from "../../../node_modules/onnxruntime-web/dist/ort-wasm-simd-threaded.wasm?url";

/** A worker calls this before it loads a model. */
export function readModelsFromRepository(): void {
  prepareRuntime();
  const customCache = {
    async match(address: string) {
      const found = await modelCache.run((database) => database.get("blobs", address));
      // A cache that can't be read counts as a miss, so the model is downloaded instead. The
      // length is set by hand because a `Response` made from a buffer carries no such header.
      return found.ok && found.value ? new Response(found.value, { headers: { "content-length": String(found.value.byteLength) } }) : undefined;
    },
    async put(address: string, response: Response) {
      const content = await response.arrayBuffer();
      if (content.byteLength > 0) await modelCache.run((database) => database.put("blobs", content, address));
    },
  };
  Object.assign(env, { remoteHost: `${publicModelRepositories}/`, useBrowserCache: false, useCustomCache: true, customCache });
}

/** Its code comes with the studio: otherwise it would be fetched from a public server. */
function prepareRuntime(): void {
  env.allowLocalModels = false;
  const { wasm } = env.backends.onnx;
  if (wasm) Object.assign(wasm, { wasmPaths: { mjs: runtimeCode, wasm: runtimeProgram }, numThreads: 1, proxy: false });
}
