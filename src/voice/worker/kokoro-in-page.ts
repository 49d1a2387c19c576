/*
 * Renders speech in a worker of this window, which is started through `PageWorker`. Sentences go
 * through a queue, so that those still waiting can be dropped when speech stops.
 */
import type { KokoroSynthesisRequest } from "#common/operations/voice-operations.ts";
import { RenderQueue } from "#common/voice/render-queue.ts";
import { warmUpUtterance, type Utterance } from "#common/voice/utterance.ts";
import { PageWorker } from "./page-worker.ts";

interface PageVoiceOptions {
  onProgress(percent: number): void;
  onEnded(): void;
}

/** The local voice in a worker of this window, for where no host renders. */
export function kokoroInPage({ onProgress, onEnded }: PageVoiceOptions) {
  const worker = new PageWorker<Utterance, ArrayBuffer>({
    name: "Kokoro worker",
    start: () => new Worker(new URL("./kokoro.worker.ts", import.meta.url), { type: "module" }),
    idleMs: 15 * 60_000,
    // Never below 5, the figure shown when loading begins: 2.4 gives 5, and 57.6 gives 58.
    onStatus: ({ progress }) => onProgress(Math.max(5, Math.round(progress))),
    onEnded,
  });
  const queue = new RenderQueue<KokoroSynthesisRequest, ArrayBuffer>((request) => worker.ask(request));

  return {
    async load(): Promise<string> {
      // Goes to the worker directly, not through the queue, so `forgetWaiting` can't drop it.
      await worker.ask(warmUpUtterance);
      return "Q8 Cool-CPU";
    },
    render: (request: KokoroSynthesisRequest) => queue.add(request),
    forgetWaiting: () => queue.forget(),
  };
}
