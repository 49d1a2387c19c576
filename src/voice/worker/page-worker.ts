/** What `PageWorker` and `answerPage` send each other. */
export interface PageWorkerRequest<Request> {
  requestId: number;
  request: Request;
}
export type PageWorkerMessage<Answer> =
  /** While the model loads: how much of a file has come. */
  | { type: "status"; file: string; loadedBytes: number; progress: number }
  | { type: "result"; requestId: number; answer: Answer }
  | { type: "error"; requestId: number; message: string };

interface Caller<Answer> {
  resolve(answer: Answer): void;
  reject(reason: Error): void;
}

interface PageWorkerOptions<Answer> {
  /** As the owner knows it: "Kokoro worker". */
  name: string;
  start(): Worker;
  idleMs: number;
  /** Somebody may ask at any moment. */
  isInUse?(): boolean;
  onStatus(status: PageWorkerMessage<Answer> & { type: "status" }): void;
  /** It has given its memory back, or failed: the next request starts it anew. */
  onEnded(): void;
}

/** Loading tells how far it is, and nothing that is asked takes so long. */
const longestStillMs = 120_000;

/** A model in a worker of this window. It runs from the first request on, until nobody has needed it for a while. */
export class PageWorker<Request, Answer> {
  readonly #options: PageWorkerOptions<Answer>;
  readonly #callers = new Map<number, Caller<Answer>>();
  #worker: Worker | null = null;
  #lastRequestId = 0;
  #idleTimer: ReturnType<typeof setTimeout> | undefined;
  #hangTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(options: PageWorkerOptions<Answer>) {
    this.#options = options;
  }

  async ask(request: Request): Promise<Answer> {
    clearTimeout(this.#idleTimer);
    const requestId = ++this.#lastRequestId;
    const running = (this.#worker ??= this.#start());
    try {
      return await new Promise<Answer>((resolve, reject) => {
        this.#callers.set(requestId, { resolve, reject });
        running.postMessage({ requestId, request } satisfies PageWorkerRequest<Request>);
        this.#watchForHang();
      });
    } finally {
      this.#callers.delete(requestId);
      this.#watchForHang();
      this.#releaseLater();
    }
  }

  /** At once, in the middle of its work too. */
  end(reason: string): void {
    clearTimeout(this.#idleTimer);
    this.#worker?.terminate();
    this.#worker = null;
    for (const { reject } of this.#callers.values()) reject(new Error(`${this.#options.name} ${reason}`));
    this.#options.onEnded();
  }

  #releaseLater(): void {
    clearTimeout(this.#idleTimer);
    if (!this.#worker || this.#callers.size > 0) return;
    this.#idleTimer = setTimeout(() => {
      if (this.#options.isInUse?.()) this.#releaseLater();
      else this.end("released to free RAM");
    }, this.#options.idleMs);
  }

  #watchForHang(): void {
    clearTimeout(this.#hangTimer);
    if (this.#callers.size > 0) this.#hangTimer = setTimeout(() => this.end("hung"), longestStillMs);
  }

  #start(): Worker {
    const started = this.#options.start();
    started.onmessage = ({ data }: MessageEvent<PageWorkerMessage<Answer>>) => {
      if (data.type === "status") {
        this.#watchForHang();
        this.#options.onStatus(data);
      } else if (data.type === "result") this.#callers.get(data.requestId)?.resolve(data.answer);
      else this.#callers.get(data.requestId)?.reject(new Error(data.message));
    };
    started.onerror = ({ message }) => this.end(`error${message && `: ${message}`}`);
    return started;
  }
}
