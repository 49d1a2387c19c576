/*
 * Keeps the speech models on disk and tells listeners how their downloads go. The name of a
 * model's folder carries its state across runs of the host: the plain id when it is installed,
 * another ending while it downloads or after the owner has stopped it. A download works in the
 * folder with the first ending and renames it as its last step. `#downloads` holds what runs now,
 * and as long as an entry is there, the state comes from it and not from the disk.
 */
import { existsSync, readdirSync, statSync } from "node:fs";
import { mkdir, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import type { SpeechModelId, SpeechModelState } from "#common/operations/voice-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { recogniserBytes, recogniserRepository, voiceRepository } from "#common/voice/speech-models.ts";
import { downloadModel, listFiles, type ModelSource } from "./download-model.ts";
import { hasSize, isAsDescribed, readFileList } from "./model-files.ts";

const kokoroTexts = ["config.json", "tokenizer.json", "tokenizer_config.json"];

const sources: Record<SpeechModelId, ModelSource> = {
  "kokoro-q8": { repository: voiceRepository, files: [...kokoroTexts, "onnx/model_quantized.onnx"], bytes: 92.4e6 },
  "kokoro-fp32": { repository: voiceRepository, files: [...kokoroTexts, "onnx/model.onnx"], bytes: 325.5e6 },
  whisper: {
    repository: recogniserRepository,
    files: [
      "config.json", "generation_config.json", "preprocessor_config.json", "tokenizer.json", "tokenizer_config.json",
      "onnx/encoder_model_quantized.onnx", "onnx/decoder_model_merged_quantized.onnx",
    ],
    bytes: recogniserBytes,
  },
  voiceprint: {
    repository: "onnx-community/wespeaker-voxceleb-resnet34-LM",
    files: ["config.json", "preprocessor_config.json", "onnx/model.onnx"],
    bytes: 26.5e6,
  },
};
/**
 * Their order above is also the order of `list()`.
 */
const ids = Object.keys(sources) as SpeechModelId[];

/** While a model isn't whole, its folder's name ends so; the second ending says that the owner has stopped the download. */
const unfinished = ".download";
const stopped = ".stopped";

const listPatienceMs = 10_000;
const progressStepMs = 250;

interface Download {
  controller: AbortController;
  /**
   * Settles after the entry has left `#downloads`, so whoever has awaited it can begin a new
   * download or move the folder.
   */
  done: Promise<void>;
  /**
   * The estimate from `sources` until the download reports a total.
   */
  bytes: number;
  receivedBytes: number;
}

export interface SpeechModelsOptions {
  folder: string;
  /** Where the models come from, such as "https://huggingface.co". */
  repositories: string;
}

/** The models that speech needs, a folder for each. */
export class SpeechModels {
  readonly #options: SpeechModelsOptions;
  readonly #downloads = new Map<SpeechModelId, Download>();
  /**
   * Why the last download failed, until the next one begins or the model is removed. A stopped
   * download leaves nothing here.
   */
  readonly #errors = new Map<SpeechModelId, string>();
  readonly #listeners = new Set<(state: SpeechModelState) => void>();

  constructor(options: SpeechModelsOptions) {
    this.#options = options;
  }

  /** Gives back what takes the listener away. */
  onProgress(listener: (state: SpeechModelState) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  list(): SpeechModelState[] {
    return ids.map((id) => this.#stateOf(id));
  }

  /** Null until it is whole. */
  folderOf(id: SpeechModelId): string | null {
    const folder = join(this.#options.folder, id);
    const files = readFileList(folder);
    // With a list, each file must have its size, so one that was cut off counts as missing.
    // Without one, the files only need to exist.
    const isWhole = files ? files.every((file) => hasSize(folder, file)) : sources[id].files.every((path) => existsSync(join(folder, path)));
    return isWhole ? folder : null;
  }

  /** Reads all files of a model. When some are damaged, the model is gone until they have been downloaded again, which begins at once. */
  async replaceIfDamaged(id: SpeechModelId): Promise<boolean> {
    const folder = join(this.#options.folder, id);
    // A model without a list is compared with what the repository says now. When that can't be had
    // within ten seconds, there is nothing to compare, and the model counts as undamaged.
    const files = readFileList(folder) ?? await listFiles(this.#options.repositories, sources[id], AbortSignal.timeout(listPatienceMs)).catch(() => []);
    let isDamaged = false;
    for (const file of files) {
      // `remove` can take the folder away between two files; its missing files must not count as
      // damage, or the model would be downloaded again.
      if (!existsSync(folder) || (await isAsDescribed(folder, file))) continue;
      // Only the damaged file goes. `folderOf` then gives null, and the others stay in the folder
      // that `#run` takes over.
      await rm(join(folder, file.path), { force: true });
      isDamaged = true;
    }
    // Nobody waits for this one; when it fails, the reason is in `#errors`.
    if (isDamaged) this.download(id).catch(() => {});
    return isDamaged;
  }

  /** What the last run of the host has left unfinished, and what has lost files since. */
  resumeDownloads(): void {
    for (const id of ids) {
      const folder = join(this.#options.folder, id);
      // A whole model passes here too, but `download` returns at once for it. A stopped one has
      // neither folder and stays as it is.
      if (existsSync(folder + unfinished) || existsSync(folder)) this.download(id).catch(() => {});
    }
  }

  async download(id: SpeechModelId): Promise<void> {
    const running = this.#downloads.get(id);
    // Joins a download that runs already. Nothing is awaited between the look into `#downloads`
    // and the entry that `#begin` makes, so two calls can't start the same model twice.
    if (running || !this.folderOf(id)) await (running ?? this.#begin(id)).done;
  }

  async cancelDownload(id: SpeechModelId): Promise<void> {
    const download = this.#downloads.get(id);
    if (!download) return;
    download.controller.abort();
    // The folder may be renamed only when `#run` no longer writes to it. If the download was
    // complete before the abort took effect, its folder has the plain name by now, and the model
    // stays installed.
    await download.done.catch(() => {});
    const folder = join(this.#options.folder, id);
    if (existsSync(folder + unfinished)) await rename(folder + unfinished, folder + stopped);
  }

  async remove(id: SpeechModelId): Promise<void> {
    await this.cancelDownload(id);
    const folder = join(this.#options.folder, id);
    // Its name goes first: nobody may load half of it.
    if (existsSync(folder)) await rename(folder, folder + stopped);
    // Also takes what `cancelDownload` has just renamed, or what an earlier stop has left.
    await rm(folder + stopped, { recursive: true, force: true });
    this.#errors.delete(id);
    this.#tell(id);
  }

  /** What has come of running downloads stays for the next start. */
  async close(): Promise<void> {
    const downloads = [...this.#downloads.values()];
    // Unlike `cancelDownload`, this leaves the folder's ending alone, by which `resumeDownloads`
    // finds it.
    for (const { controller } of downloads) controller.abort();
    await Promise.allSettled(downloads.map(({ done }) => done));
  }

  #begin(id: SpeechModelId): Download {
    // `#stateOf` still finds no entry here and measures the disk: with 40 MB left from a stopped
    // download, progress begins at 40 MB and not at 0.
    const download: Download = {
      controller: new AbortController(), done: Promise.resolve(), bytes: sources[id].bytes, receivedBytes: this.#stateOf(id).receivedBytes,
    };
    this.#downloads.set(id, download);
    this.#errors.delete(id);
    download.done = this.#run(id, download).catch((error: unknown) => {
      // A stop is no failure to show: callers get a rejection, but `#errors` stays empty.
      if (download.controller.signal.aborted) throw new Error("The download was stopped.", { cause: error });
      this.#errors.set(id, reasonOf(error));
      throw error;
    }).finally(() => {
      // Before the listeners are told, as the state would otherwise still say that the model is
      // downloading.
      this.#downloads.delete(id);
      this.#tell(id);
    });
    return download;
  }

  async #run(id: SpeechModelId, download: Download): Promise<void> {
    const target = join(this.#options.folder, id);
    const folder = target + unfinished;
    // An installed folder with missing files, or else a stopped one, becomes the working folder,
    // so its files are kept. If there is a working folder already, that one is used.
    const earlier = [target, target + stopped].find((path) => existsSync(path));
    if (earlier && !existsSync(folder)) await rename(earlier, folder);
    // Something is left here only when the working folder existed already. The rename at the end
    // would fail on a folder with files in it.
    await rm(target, { recursive: true, force: true });
    await mkdir(folder, { recursive: true });
    this.#tell(id);
    let toldAt = Date.now();
    await downloadModel({
      source: sources[id],
      repositories: this.#options.repositories,
      folder,
      signal: download.controller.signal,
      onProgress: (receivedBytes, bytes) => {
        Object.assign(download, { receivedBytes, bytes });
        // The figures above are stored each time, so `list()` is up to date, while listeners hear
        // of them at most four times a second.
        if (Date.now() - toldAt < progressStepMs) return;
        toldAt = Date.now();
        this.#tell(id);
      },
    });
    // Only now can `folderOf` find the model, so nobody gets a folder that is still being filled.
    await rename(folder, target);
  }

  #stateOf(id: SpeechModelId): SpeechModelState {
    const download = this.#downloads.get(id);
    const error = this.#errors.get(id);
    const state = { id, isDownloading: download !== undefined, ...(error ? { error } : {}) };
    if (download) return { ...state, isInstalled: false, bytes: download.bytes, receivedBytes: download.receivedBytes };
    const target = join(this.#options.folder, id);
    const size = sizeOf(target);
    if (this.folderOf(id)) return { ...state, isInstalled: true, bytes: size, receivedBytes: size };
    // The first folder that holds any bytes counts. Since 0 is passed over, an empty or missing
    // folder leads on to the next one.
    return { ...state, isInstalled: false, bytes: sources[id].bytes, receivedBytes: size || sizeOf(target + unfinished) || sizeOf(target + stopped) };
  }

  #tell(id: SpeechModelId): void {
    const state = this.#stateOf(id);
    // Over a copy, so a listener that is added meanwhile first hears of the next state.
    for (const listener of [...this.#listeners]) listener(state);
  }
}

function sizeOf(folder: string): number {
  if (!existsSync(folder)) return 0;
  // The weights lie in a subfolder, so the search goes down, and each entry's `parentPath` names
  // the folder that it really lies in.
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  return files.reduce((size, { parentPath, name }) => size + statSync(join(parentPath, name)).size, 0);
}
