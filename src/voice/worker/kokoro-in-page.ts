import type { KokoroSynthesisRequest } from "#common/operations/voice-operations.ts";
import { RenderQueue } from "#common/voice/render-queue.ts";
import { warmUpUtterance, type Utterance } from "#common/voice/utterance.ts";
import type { KokoroWorkerMessage, KokoroWorkerRequest } from "./kokoro-messages.ts";

const idleMs = 15 * 60_000;
/** Loading tells how far it is, and no sentence takes so long. */
const longestStillMs = 120_000;

interface Caller {
  resolve(wav: ArrayBuffer): void;
  reject(reason: Error): void;
}

interface PageVoiceOptions {
  onProgress(percent: number): void;
  /** It has given its memory back, or failed: the next text starts it anew. */
  onEnded(): void;
}

/** The local voice in a worker of this window, for where no host renders. */
export function kokoroInPage({ onProgress, onEnded }: PageVoiceOptions) {
  const callers = new Map<number, Caller>();
  const queue = new RenderQueue<KokoroSynthesisRequest, ArrayBuffer>(ask);
  let worker: Worker | null = null;
  let lastRequestId = 0;
  let idleTimer: ReturnType<typeof setTimeout> | undefined;
  let hangTimer: ReturnType<typeof setTimeout> | undefined;

  return {
    async load(): Promise<string> {
      await ask(warmUpUtterance);
      return "Q8 Cool-CPU";
    },
    render: (request: KokoroSynthesisRequest) => queue.add(request),
    forgetWaiting: () => queue.forget(),
  };

  async function ask(utterance: Utterance): Promise<ArrayBuffer> {
    clearTimeout(idleTimer);
    const requestId = ++lastRequestId;
    const running = (worker ??= start());
    try {
      return await new Promise<ArrayBuffer>((resolve, reject) => {
        callers.set(requestId, { resolve, reject });
        running.postMessage({ requestId, utterance } satisfies KokoroWorkerRequest);
        watchForHang();
      });
    } finally {
      callers.delete(requestId);
      watchForHang();
      if (callers.size === 0) idleTimer = setTimeout(end, idleMs, "Kokoro worker released to free RAM");
    }
  }

  function watchForHang(): void {
    clearTimeout(hangTimer);
    if (callers.size > 0) hangTimer = setTimeout(end, longestStillMs, "The Kokoro worker hung");
  }

  function start(): Worker {
    const started = new Worker(new URL("./kokoro.worker.ts", import.meta.url), { type: "module" });
    started.onmessage = ({ data }: MessageEvent<KokoroWorkerMessage>) => {
      if (data.type === "status") {
        watchForHang();
        onProgress(data.kokoroProgress);
      } else if (data.type === "audio") callers.get(data.requestId)?.resolve(data.wavBuffer);
      else callers.get(data.requestId)?.reject(new Error(data.message));
    };
    started.onerror = ({ message }) => end(message || "Kokoro worker error");
    return started;
  }

  function end(reason: string): void {
    worker?.terminate();
    worker = null;
    for (const { reject } of callers.values()) reject(new Error(reason));
    onEnded();
  }
}
