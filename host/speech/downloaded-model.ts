/*
 * Ties a downloaded model to the process that computes with it. Each request looks up the model's
 * folder first and fails with the given text while the model isn't whole; the first one that finds
 * it creates the process object, which later requests share.
 */
import type { SpeechModelId } from "#common/operations/voice-operations.ts";
import { ModelProcess } from "./model-process.ts";
import type { SpeechModels } from "./speech-models.ts";

interface DownloadedModelOptions {
  models: Pick<SpeechModels, "folderOf" | "replaceIfDamaged">;
  id: SpeechModelId;
  /** The built program; it gets the model's folder. */
  program: string;
  missingText: string;
}

const idleMs = 120_000;

/** A model that works as soon as the owner has downloaded it. */
export class DownloadedModel<Request, Answer> {
  readonly #options: DownloadedModelOptions;
  #process: ModelProcess<Request, Answer> | null = null;

  constructor(options: DownloadedModelOptions) {
    this.#options = options;
  }

  async ask(request: Request): Promise<Answer> {
    const { models, id, program, missingText } = this.#options;
    const folder = models.folderOf(id);
    if (!folder) throw new Error(missingText);
    // Stays in place after `close`, since a ModelProcess starts its program anew with the next
    // request.
    this.#process ??= new ModelProcess({ program, args: [folder], idleMs, areFilesDamaged: () => models.replaceIfDamaged(id) });
    return this.#process.ask(request);
  }

  close(): void {
    this.#process?.close();
  }
}
