/**
 * Requests wait in an array until a single running loop takes them out one by one and settles each
 * promise with the outcome of its render. A waiting "high" request goes before any "prefetch" one,
 * and among equals the oldest goes first. Forgetting an owner rejects what still waits, but leaves
 * the render that is under way alone.
 */
interface Waiting<Request, Answer> {
  owner: unknown;
  request: Request;
  resolve(answer: Answer): void;
  reject(reason: unknown): void;
}

/** Renders one text at a time, those first that are about to sound. */
export class RenderQueue<Request extends { priority: "high" | "prefetch" }, Answer> {
  readonly #render: (request: Request) => Promise<Answer>;
  #waiting: Waiting<Request, Answer>[] = [];
  #isRendering = false;

  constructor(render: (request: Request) => Promise<Answer>) {
    this.#render = render;
  }

  add(request: Request, owner?: unknown): Promise<Answer> {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ owner, request, resolve, reject });
      if (!this.#isRendering) void this.#renderAll();
    });
  }

  /** What this owner still waits for is never rendered. */
  forget(owner?: unknown): void {
    const forgotten = this.#waiting.filter((waiting) => waiting.owner === owner);
    this.#waiting = this.#waiting.filter((waiting) => waiting.owner !== owner);
    for (const { reject } of forgotten) reject(new Error("Nobody waits for this text any more."));
  }

  async #renderAll(): Promise<void> {
    this.#isRendering = true;
    for (let next = this.#takeNext(); next; next = this.#takeNext()) {
      // A render that rejects goes to its own caller here, so the loop goes on with the next
      // request.
      await this.#render(next.request).then(next.resolve, next.reject);
    }
    this.#isRendering = false;
  }

  #takeNext(): Waiting<Request, Answer> | undefined {
    const urgent = this.#waiting.findIndex(({ request }) => request.priority === "high");
    // Where nothing is urgent, findIndex gives -1, which becomes 0, the oldest. On an empty array
    // splice gives [], so the result is undefined and ends the loop.
    return this.#waiting.splice(Math.max(urgent, 0), 1)[0];
  }
}
