import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { HeldRequests } from "./held-requests.ts";
import { refusedDeeds } from "./refused-deeds.ts";

/** Some pages let one take a press back, and send only then what it does. */
const longestUndoMs = 30_000;

/** A press of the agent, or another step that a page answers to, and the verdicts on what is sent because of it. */
export class Press {
  readonly #onEnd: () => void;
  readonly #held = new HeldRequests();
  /** "after": it is over, but something may still come of it. */
  #state: "off" | "on" | "after" = "off";
  #number = 0;
  /** Somebody goes on to judge what comes after it. */
  #isWatched = false;
  /** For all that it still sends. */
  #lastWord: boolean | undefined;
  #ending: NodeJS.Timeout | undefined;

  /** `onEnd`: nothing more will come of it. */
  constructor(onEnd: () => void) {
    this.#onEnd = onEnd;
  }

  get state(): "off" | "on" | "after" {
    return this.#state;
  }

  /** Each has its own, for `verdictFor`. */
  get number(): number {
    return this.#number;
  }

  begin(): void {
    this.#held.beginAnew();
    this.#forget();
    this.#state = "on";
  }

  /** What still waits was never allowed, and neither is what is sent a little later, unless somebody goes on to judge it. */
  release(isWatched: boolean): void {
    if (!isWatched) this.#held.answer(false);
    this.#isWatched = isWatched;
    this.#state = "after";
    this.#held.wake();
    this.#ending = setTimeout(this.#onEnd, longestUndoMs).unref();
  }

  end(): void {
    this.#held.answer(false);
    this.#forget();
    this.#state = "off";
  }

  /** Undefined as long as each request is judged for itself. */
  verdictFor(number: number): boolean | undefined {
    if (number !== this.#number) return false;
    return this.#lastWord ?? (this.#isJudged ? undefined : false);
  }

  hold(request: Omit<HeldRequest, "id">, answer: (isAllowed: boolean) => void): void {
    this.#held.add(request, answer);
  }

  /** All that has begun to wait since it was asked last, as soon as there is anything, or null at the end. */
  next(): Promise<HeldRequest[] | null> {
    const number = this.#number;
    return this.#held.next(() => number !== this.#number || !this.#isJudged);
  }

  /** For some of what waits; without `ids`, for all of it and for all that comes. */
  answer(isAllowed: boolean, ids?: readonly number[]): void {
    if (!ids) this.#lastWord = isAllowed;
    const answered = this.#held.answer(isAllowed, ids);
    for (const request of ids ? answered : []) {
      if (isAllowed) refusedDeeds.forget(request);
      else refusedDeeds.add(request);
    }
  }

  get #isJudged(): boolean {
    return this.#state === "on" || this.#isWatched;
  }

  #forget(): void {
    clearTimeout(this.#ending);
    this.#number++;
    this.#isWatched = false;
    this.#lastWord = undefined;
    this.#held.wake();
  }
}
