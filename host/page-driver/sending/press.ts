import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { DeniedHere } from "./denied-here.ts";
import { HeldRequests } from "./held-requests.ts";
import { refusedDeeds } from "./refused-deeds.ts";

/** By then a page has answered to a press. What it still does because of it, a timer has begun. */
const longestEchoMs = 1000;
/** Many pages let one take a press back for so long, and send only then what it does: a few take longer. */
const longestUndoMs = 30_000;
/** Whoever judges what comes after a press may be gone. */
const longestLookMs = 60_000;

/** A press of the agent, or another step that a page answers to, and the verdicts on what is sent because of it. */
export class Press {
  /** Something that it wanted to tell a site was allowed. */
  hasTold = false;
  /** To be called before each press. `isAfterAnother`: something may still come of the last one. */
  onBegin = (_isAfterAnother: boolean): void => {};
  /** To be called when nothing can come any more of a press after which the owner works on. */
  onOver = (): void => {};
  readonly denied = new DeniedHere();
  readonly #held = new HeldRequests();
  /** "after": it is over, but something may still come of it, until somebody does something else in the page. */
  #state: "off" | "on" | "after" = "off";
  #number = 0;
  #holdsLoading = false;
  /** Somebody goes on to judge what comes after it. */
  #isWatched = false;
  /** For all that it still sends. */
  #lastWord: boolean | undefined;
  #releasedAt = 0;
  #isLate = false;
  #becomingLate: NodeJS.Timeout | undefined;
  #awaitingAnswer: NodeJS.Timeout | undefined;
  /** When the owner has last done something there since. */
  #ownerWorkedAt: number | undefined;
  /** When he has last pressed where there is nothing to press. */
  #idlePressAt = -Infinity;

  get state(): "off" | "on" | "after" {
    return this.#state;
  }

  /** Each has its own, for `verdictFor`. */
  get number(): number {
    return this.#number;
  }

  get holdsLoading(): boolean {
    return this.#holdsLoading && this.#state !== "off";
  }

  /** Whatever still comes of it, a timer has begun. */
  get isLate(): boolean {
    return this.#isLate;
  }

  /** It is under way, or something that it has sent still waits for an answer. */
  get isAtWork(): boolean {
    return this.#state === "on" || this.isWaiting;
  }

  get isWaiting(): boolean {
    return this.#held.areThere;
  }

  /** The page has answered to it: what the browser calls now, the press hasn't caused. */
  get isAnswered(): boolean {
    return this.#state === "after" && performance.now() - this.#releasedAt > longestEchoMs;
  }

  /** The owner works on there: what he begins is his, and only what the press has put off is still judged. */
  get isHandedOver(): boolean {
    return this.#ownerWorkedAt !== undefined;
  }

  /** Whatever the browser calls now, he may have caused. */
  get hasOwnerJustPressed(): boolean {
    return this.#ownerWorkedAt !== undefined && performance.now() - this.#ownerWorkedAt < longestEchoMs;
  }

  /** Somebody judges what comes of it now. */
  get isJudged(): boolean {
    return this.#state === "on" || this.#isWatched;
  }

  /** He has just pressed there, and brought nothing about. */
  get isOwnerThere(): boolean {
    return performance.now() - this.#idlePressAt < longestEchoMs;
  }

  /** To be called in place of `handOver` where he presses an empty place, or a text. */
  noteIdlePress(): void {
    this.#idlePressAt = performance.now();
  }

  /** To be called before the owner does something there. False where nothing can come of the press any more, or nobody would judge it. */
  handOver(): boolean {
    if (this.#state !== "after" || !this.#isWatched || (this.#isLate && !this.isWaiting && !this.denied.areThere)) return false;
    if (!this.isHandedOver) this.#letGoRest();
    this.#ownerWorkedAt = performance.now();
    return true;
  }

  /** `holdsLoading`: others have named the address that it opens, and what its page tells while it loads may be the deed. */
  begin(holdsLoading = false): void {
    // What goes through sockets can only wait on, and so does what had nothing to do with the press before.
    this.#held.settle(({ method, isByItself }) => (method === "SEND" || isByItself ? undefined : false));
    this.#forget();
    this.onBegin(this.#state !== "off");
    this.#state = "on";
    this.hasTold = false;
    this.#holdsLoading = holdsLoading;
  }

  /** Somebody else opens another address there. */
  freeLoading(): void {
    if (this.#state === "after") this.#holdsLoading = false;
  }

  /** What still waits was never allowed, and neither is what still comes of it, unless somebody goes on to judge it. */
  release(isWatched: boolean): void {
    this.#isWatched = isWatched;
    this.#state = "after";
    this.#releasedAt = performance.now();
    if (!isWatched) this.#held.settle(({ isByItself }) => (isByItself ? undefined : false));
    this.#held.wake();
    this.#becomingLate = setTimeout(() => {
      this.#isLate = true;
      if (!this.#isWatched) this.#letGoRest();
      if (this.isHandedOver && !this.denied.areThere) this.onOver();
    }, longestUndoMs).unref();
  }

  end(): void {
    this.#letGoRest();
    this.#forget();
    this.#state = "off";
  }

  /** Undefined as long as each request is judged for itself. `isByItself`: it doesn't come of the press. */
  verdictFor(number: number, isByItself = false): boolean | undefined {
    if (number !== this.#number && !isByItself) return false;
    if (this.#lastWord !== undefined || this.isJudged) return this.#lastWord;
    if (isByItself) return this.#state === "off" || this.#isLate || undefined;
    return false;
  }

  /** `pageCode`: what sends it in a page where nobody has done anything. */
  hold(request: Omit<HeldRequest, "id">, answer: (isAllowed: boolean) => void, pageCode?: string): void {
    this.#held.add(request, answer, pageCode);
    if (this.#state === "after" && this.#isWatched) this.#awaitingAnswer ??= setTimeout(() => this.#endWatch(), longestLookMs).unref();
  }

  /** All that has begun to wait since it was asked last, as soon as there is anything, or null at the end. */
  next(): Promise<HeldRequest[] | null> {
    const number = this.#number;
    return this.#held.next(() => number !== this.#number || !this.isJudged);
  }

  /** For some of what waits; without `ids`, for all of it and for all that comes. */
  answer(isAllowed: boolean, ids?: readonly number[]): void {
    if (!ids) this.#lastWord = isAllowed;
    const answered = this.#held.answer(isAllowed, ids);
    this.#awaitingAnswer = this.#held.areThere ? this.#awaitingAnswer?.refresh() : void clearTimeout(this.#awaitingAnswer);
    for (const { request, pageCode } of ids ? answered : []) {
      for (const refused of [refusedDeeds, this.denied]) {
        if (isAllowed) refused.delete(request);
        else refused.add(request, pageCode);
      }
    }
  }

  #endWatch(): void {
    this.#isWatched = false;
    this.#held.wake();
    this.#letGoRest();
  }

  /** Nobody will judge it any more: only what comes of the press stays back. */
  #letGoRest(): void {
    this.#held.settle(({ isByItself }) => isByItself === true);
  }

  #forget(): void {
    clearTimeout(this.#becomingLate);
    clearTimeout(this.#awaitingAnswer);
    this.#awaitingAnswer = undefined;
    this.#number++;
    this.#isWatched = false;
    this.#isLate = false;
    this.#ownerWorkedAt = undefined;
    this.denied.forget();
    this.#lastWord = undefined;
    this.#held.wake();
  }
}
