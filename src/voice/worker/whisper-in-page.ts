/*
 * Offers speech recognition in the window through one `PageWorker`, along with the list, download,
 * cancel and removal of its model. Downloading means asking the worker for a transcript of
 * silence, which makes it load the model and fill the cache on the way. `state` holds what the
 * owner sees, and `modelCache` decides whether the model counts as installed.
 */
import type { Outcome } from "#common/operations/operation-types.ts";
import type { SpeechModelState } from "#common/operations/voice-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { recogniserBytes, recogniserRepository, sampleRate } from "#common/voice/speech-models.ts";
import { deviceSpecMonitor } from "#models/local/device-spec-monitor.ts";
import { observable } from "#platform/state/observable.ts";
import { botVoiceEngine } from "../voice-engine.ts";
import { modelCache } from "./model-cache.ts";
import { PageWorker } from "./page-worker.ts";

/**
 * One second of sound, since it holds as many samples as a second has.
 */
const silence = new Float32Array(sampleRate);
/** Of its two networks. */
const weights = /\.onnx$/;

const state = observable<SpeechModelState>({ id: "whisper", bytes: recogniserBytes, receivedBytes: 0, isInstalled: false, isDownloading: false });
/**
 * Bytes by file. Each report replaces the earlier one of the same file, so the sum counts nothing
 * twice.
 */
const received = new Map<string, number>();

const worker = new PageWorker<Float32Array, string>({
  name: "Whisper worker",
  start: () => new Worker(new URL("./whisper.worker.ts", import.meta.url), { type: "module" }),
  idleMs: 120_000,
  // A live session keeps the model in memory even through a long pause.
  isInUse: () => botVoiceEngine.isLiveSession,
  onStatus({ file, loadedBytes }) {
    // The model is also loaded for a plain transcription, and that must not look like a download.
    if (!state.getState().isDownloading) return;
    received.set(file, loadedBytes);
    tell({ receivedBytes: [...received.values()].reduce((sum, bytes) => sum + bytes, 0) });
  },
  onEnded() {},
});

/** Understands speech in a worker of this window, where no host does. Its model is kept and offered as the host's are. */
export const whisperInPage = {
  /** A phone has no room for it. */
  async speechModelList(): Promise<SpeechModelState[]> {
    if (deviceSpecMonitor.getSpec().isMobileOrTablet) return [];
    // Installed means that both networks are kept; one alone is a download that broke off. While a
    // download runs, the flag is left to it.
    if (!state.getState().isDownloading) tell({ isInstalled: (await keptFiles()).filter((address) => weights.test(address)).length === 2 });
    return [state.getState()];
  },

  async speechModelDownload(): Promise<Outcome> {
    received.clear();
    tell({ isDownloading: true, receivedBytes: 0, error: undefined });
    try {
      await worker.ask(silence);
      tell({ isDownloading: false, isInstalled: true });
      return { ok: true };
    } catch (error) {
      // It was the owner who has ended it.
      const isCancelled = !state.getState().isDownloading;
      // Cancelling lowers `isDownloading` before this rejection arrives, so a flag that is already
      // down means a cancel, which shows no error.
      tell({ isDownloading: false, ...(!isCancelled && { error: `It couldn't be loaded: ${reasonOf(error)}` }) });
      return { ok: false, error: reasonOf(error) };
    }
  },

  async speechModelCancelDownload(): Promise<void> {
    tell({ isDownloading: false });
    worker.end("was stopped");
  },

  async speechModelRemove(): Promise<Outcome> {
    // Ends the worker first, so that the model doesn't live on in its memory after its files are
    // gone.
    worker.end("was removed");
    const addresses = await keptFiles();
    const removed = await modelCache.run((database) => Promise.all(addresses.map((address) => database.delete("blobs", address))));
    if (!removed.ok) return removed;
    tell({ isInstalled: false, receivedBytes: 0 });
    return { ok: true };
  },

  onSpeechModelProgress: state.subscribe,

  /** Takes 16,000 samples a second. Rejects with the reason. */
  transcribe: (samples: Float32Array): Promise<string> => worker.ask(samples),
};

async function keptFiles(): Promise<string[]> {
  const kept = await modelCache.run((database) => database.getAllKeys("blobs"));
  // The cache is shared with the voice model, so only addresses with this repository in their path
  // count. A store that can't be read gives an empty list.
  return kept.ok ? kept.value.filter((address) => address.includes(`/${recogniserRepository}/`)) : [];
}

function tell(change: Partial<SpeechModelState>): void {
  state.update((current) => ({ ...current, ...change }));
}
