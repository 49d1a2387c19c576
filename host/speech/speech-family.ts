/*
 * Gives each window its speech operations, over models, a voice and a recogniser that all windows
 * share. A window has only its progress listener and its requests in the voice's queue to itself,
 * and both go when it closes.
 */
import type { VoiceOperations } from "#common/operations/voice-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { DownloadedModel } from "./downloaded-model.ts";
import type { LocalVoice } from "./local-voice.ts";
import type { SpeechModels } from "./speech-models.ts";

const wavHeaderBytes = 44;

export function speechFamily(models: SpeechModels, voice: LocalVoice, recogniser: DownloadedModel<Float32Array, string>): OperationFamily {
  return (window) => {
    const endProgress = models.onProgress((state) => window.sendEvent("onSpeechModelProgress", state));
    window.onClosed(() => {
      endProgress();
      voice.forget(window);
    });
    const operations: VoiceOperations = {
      speechModelList: async () => models.list(),
      speechModelDownload: (id) => outcomeOf(async () => {
        await models.download(id);
        return {};
      }),
      speechModelCancelDownload: (id) => models.cancelDownload(id),
      speechModelRemove: (id) => outcomeOf(async () => {
        await models.remove(id);
        return {};
      }),
      kokoroNativePreload: () => outcomeOf(async () => ({ engine: await voice.preload() })),
      kokoroNativeSynthesize: (request) => outcomeOf(async () => {
        const { wav, engine } = await voice.synthesize(request, window);
        return { wavBase64: Buffer.from(wav).toString("base64"), engine };
      }),
      kokoroNativeForgetQueue: async () => voice.forget(window),
      whisperNativeTranscribe: ({ wavBase64 }) => outcomeOf(async () => {
        // A Buffer can lie in a pool that it shares with others, where `file.buffer` would begin
        // with foreign bytes. The copy's buffer begins with the file.
        const file = Uint8Array.from(Buffer.from(wavBase64, "base64"));
        // Takes 16-bit samples from behind a header of exactly 44 bytes and scales them to -1 up
        // to just below 1: -32768 becomes -1, 16384 becomes 0.5.
        return { text: await recogniser.ask(Float32Array.from(new Int16Array(file.buffer, wavHeaderBytes), (sample) => sample / 32_768)) };
      }),
    };
    return operations;
  };
}
