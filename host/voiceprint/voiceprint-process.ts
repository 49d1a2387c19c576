/*
 * Runs as a process of its own that answers the host's requests, turning voice samples into a
 * vector with a model from a local folder. The model is loaded at the first request and kept for
 * later ones.
 */
import { basename, dirname } from "node:path";
import { AutoModel, AutoProcessor, env, type PreTrainedModel, type Processor, type Tensor } from "@huggingface/transformers";
import { answerHost } from "../speech/answer-host.ts";

const [modelFolder = ""] = process.argv.slice(2);
// Models are looked up by name below `localModelPath`, so the folder path is split into its parent
// here and its last part in `load`. Nothing is fetched from the network.
Object.assign(env, { localModelPath: dirname(modelFolder), allowRemoteModels: false, useFSCache: false });

let parts: Promise<[PreTrainedModel, Processor]> | undefined;

/** Where a voice lies among all voices: the nearer two recordings, the more alike their speakers. */
answerHost(async (samples: Float32Array) => {
  // The promise is kept, not its result, so requests that arrive during loading share one load.
  const [model, processor] = await (parts ??= load().catch(forgetFailure));
  const { last_hidden_state: place } = (await model(await processor(samples))) as { last_hidden_state: Tensor };
  return Array.from(place.data as Float32Array);
});

/** The next request tries again. */
function forgetFailure(error: unknown): never {
  parts = undefined;
  throw error;
}

function load(): Promise<[PreTrainedModel, Processor]> {
  const name = basename(modelFolder);
  return Promise.all([AutoModel.from_pretrained(name, { device: "cpu", dtype: "fp32" }), AutoProcessor.from_pretrained(name)]);
}
