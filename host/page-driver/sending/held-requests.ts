import type { HeldRequest } from "#common/operations/page-driver-operations.ts";

interface Waiting {
  request: HeldRequest;
  /** What has sent it in a page where nobody had done anything. */
  pageCode: string;
  answer(isAllowed: boolean): void;
  isTold: boolean;
}

/** What waits for an answer. */
export class HeldRequests {
  readonly #waiting = new Map<number, Waiting>();
  #lastId = 0;
  #listeners: (() => void)[] = [];

  get areThere(): boolean {
    return this.#waiting.size > 0;
  }

  add(request: Omit<HeldRequest, "id">, answer: Waiting["answer"], pageCode = ""): void {
    const id = ++this.#lastId;
    this.#waiting.set(id, { request: { id, ...request }, pageCode, answer, isTold: false });
    this.wake();
  }

  /** All that nobody has been told of yet, as soon as there is anything; null as soon as nobody is to be told any more. */
  async next(isOver: () => boolean): Promise<HeldRequest[] | null> {
    while (!isOver()) {
      const untold = [...this.#waiting.values()].filter(({ isTold }) => !isTold);
      for (const waiting of untold) waiting.isTold = true;
      if (untold.length > 0) return untold.map(({ request }) => request);
      await new Promise<void>((resolve) => this.#listeners.push(resolve));
    }
    return null;
  }

  /** To be called when it may be over. */
  wake(): void {
    for (const listener of this.#listeners.splice(0)) listener();
  }

  /** `findAnswer` gives none for what waits on: somebody will be told of that anew. */
  settle(findAnswer: (request: HeldRequest) => boolean | undefined): void {
    for (const [id, waiting] of this.#waiting) {
      const isAllowed = findAnswer(waiting.request);
      if (isAllowed === undefined) waiting.isTold = false;
      else this.answer(isAllowed, [id]);
    }
  }

  /** Gives back what has waited. */
  answer(isAllowed: boolean, ids: readonly number[] = [...this.#waiting.keys()]): Pick<Waiting, "request" | "pageCode">[] {
    return ids.flatMap((id) => {
      const waiting = this.#waiting.get(id);
      this.#waiting.delete(id);
      waiting?.answer(isAllowed);
      return waiting ?? [];
    });
  }
}
