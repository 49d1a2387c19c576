import { availableParallelism, totalmem } from "node:os";
import type { KokoroSynthesisRequest } from "#common/operations/voice-operations.ts";
import { warmUpUtterance, type Utterance } from "#common/voice/utterance.ts";
import { RenderQueue } from "#common/voice/render-queue.ts";
import { ModelProcess } from "./model-process.ts";
import type { SpeechModels } from "./speech-models.ts";

const strongMemoryBytes = 11 * 1024 ** 3;
const strongCores = 6;

interface Speech {
  wav: Uint8Array;
  engine: string;
}

interface RunningVoice {
  folder: string;
  engine: string;
  process: ModelProcess<Utterance, Uint8Array>;
}

interface LocalVoiceOptions {
  models: Pick<SpeechModels, "folderOf" | "replaceIfDamaged">;
  /** The built program. */
  program: string;
  idleMs?: number;
}

/** The local voice of all windows. */
export class LocalVoice {
  readonly #options: LocalVoiceOptions;
  readonly #queue = new RenderQueue<KokoroSynthesisRequest, Speech>(async (request) => {
    const { engine, process } = this.#voice();
    return { wav: await process.ask(request), engine };
  });
  #running: RunningVoice | null = null;
  #isClosed = false;

  constructor(options: LocalVoiceOptions) {
    this.#options = options;
  }

  /** Of the process that renders; null while there is none. */
  get pid(): number | null {
    return this.#running?.process.pid ?? null;
  }

  /** Answers what renders. */
  async preload(): Promise<string> {
    const { engine, process } = this.#voice();
    await process.ask(warmUpUtterance);
    return engine;
  }

  /** The owner is the window that wants to speak. */
  synthesize(request: KokoroSynthesisRequest, owner: object): Promise<Speech> {
    return this.#queue.add(request, owner);
  }

  /** What this window still waits for is never rendered. */
  forget(owner: object): void {
    this.#queue.forget(owner);
  }

  close(): void {
    this.#isClosed = true;
    this.#running?.process.close();
  }

  /** By the models that are there now: the owner may have brought a better one, or removed the one at work. */
  #voice(): RunningVoice {
    if (this.#isClosed) throw new Error("The studio is ending.");
    const { models, program, idleMs = 15 * 60_000 } = this.#options;
    const isStrong = totalmem() >= strongMemoryBytes && availableParallelism() >= strongCores;
    const [small, large] = [models.folderOf("kokoro-q8"), models.folderOf("kokoro-fp32")];
    const folder = (isStrong && large) || small || large;
    if (this.#running && this.#running.folder === folder) return this.#running;
    this.#running?.process.close();
    this.#running = null;
    if (!folder) throw new Error("The local voice isn't on this computer yet.");
    const weights = folder === large ? "fp32" : "q8";
    const areFilesDamaged = () => models.replaceIfDamaged(`kokoro-${weights}`);
    this.#running = { folder, engine: `Kokoro ${weights.toUpperCase()}`, process: new ModelProcess({ program, args: [folder, weights], idleMs, areFilesDamaged }) };
    return this.#running;
  }
}
