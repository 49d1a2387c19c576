import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { RequestGate, type PausedRequest } from "../../browser/request-gate.ts";
import type { PageWithWorkers, SiteWorkers } from "../../browser/site-workers.ts";
import { HeldRequests } from "./held-requests.ts";
import { PageRequests, type DrivenPage } from "./page-requests.ts";

/** Some pages let one take a press back, and send only then what it does. */
const longestUndoMs = 30_000;

/** While it holds a page, what the page sends waits for an answer, unless a fact sets it free. */
export class SendingHold {
  readonly #requests: PageRequests;
  readonly #siteWorkers: SiteWorkers | undefined;
  /** Also those of the windows that the page has opened, each with what is known of its page. */
  readonly #gates = new Map<RequestGate, PageRequests>();
  readonly #closed = new Set<RequestGate>();
  readonly #held = new HeldRequests();
  #opener: SendingHold | undefined;
  /** "after": the press is over, but something may still come of it. */
  #state: "off" | "press" | "after" = "off";
  #presses = 0;
  /** Somebody goes on to judge what comes after the press. */
  #isWatched = false;
  /** For all that the press still sends. */
  #lastWord: boolean | undefined;
  #ending: NodeJS.Timeout | undefined;

  constructor(page: DrivenPage, siteWorkers: SiteWorkers | undefined) {
    this.#requests = new PageRequests(page);
    this.#siteWorkers = siteWorkers;
  }

  /** Whether the page could send something through a connection that stays open: that can't be held. */
  get hasSocket(): boolean {
    return this.#requests.hasSocket || (this.#siteWorkers?.haveSocket(this.#asKeeper) ?? false);
  }

  /** To be called for the page and each of its frames. */
  hear(session: DevToolsSession): void {
    this.#requests.hear(session);
    this.#siteWorkers?.hear(session, this.#asKeeper);
    this.#add(new RequestGate(session), this.#requests);
  }

  /** What the page's own workers send leaves through the page. */
  hearWorker(session: DevToolsSession): void {
    this.#requests.hear(session);
  }

  /** To be called before a window begins that another page has opened: a press there may send its form here. */
  follow(opener: SendingHold): void {
    this.#opener = opener;
    this.#requests.follow(opener.#requests);
    for (const [gate, requests] of this.#gates) opener.#add(gate, requests);
  }

  /** To be called before the studio itself opens another address in the page, or goes back. */
  expectLeaving(): void {
    this.giveWay();
    this.#requests.expectLeaving();
  }

  async begin(): Promise<void> {
    this.#requests.endLoading();
    this.#opener?.giveWay();
    // What is closed since the press before stays so: a page that shows a dialog can't close it again before the answer.
    this.#forgetPress();
    this.#state = "press";
    this.#presses++;
    for (const requests of this.#gates.values()) requests.endLoading();
    await Promise.all([...[...this.#gates.keys()].map((gate) => this.#close(gate)), this.#siteWorkers?.keep(this.#asKeeper)]);
  }

  /**
   * The press is over. What still waits was never allowed, and neither is what the page sends a little later, unless somebody goes on
   * to judge it.
   */
  release(isWatched = false): void {
    if (this.#state !== "press") return this.giveWay();
    if (!isWatched) this.#held.answer(false);
    this.#isWatched = isWatched;
    this.#state = "after";
    this.#held.wake();
    this.#ending = setTimeout(() => this.end(), longestUndoMs).unref();
  }

  /** To be called before anybody does anything else in the page. */
  giveWay(): void {
    this.#requests.endLoading();
    if (this.#state === "after") this.end();
    this.#opener?.giveWay();
  }

  end(): void {
    this.#forgetPress();
    this.#state = "off";
    this.#closed.clear();
    for (const gate of this.#gates.keys()) gate.open(this.#judge);
    this.#siteWorkers?.release(this.#asKeeper);
  }

  /** All that has begun to wait since it was asked last, as soon as there is anything, or null at the end. */
  next(): Promise<HeldRequest[] | null> {
    const press = this.#presses;
    return this.#held.next(() => press !== this.#presses || !this.#isJudged);
  }

  /** For some of what waits; without `ids`, for all of it and for all that comes. */
  answer(isAllowed: boolean, ids?: readonly number[]): void {
    if (!ids) this.#lastWord = isAllowed;
    this.#held.answer(isAllowed, ids);
  }

  #forgetPress(): void {
    clearTimeout(this.#ending);
    this.#held.answer(false);
    this.#isWatched = false;
    this.#lastWord = undefined;
    this.#held.wake();
  }

  get #isJudged(): boolean {
    return this.#state === "press" || this.#isWatched;
  }

  /** Undefined as long as each request is judged for itself. */
  #verdictFor(press: number): boolean | undefined {
    if (press !== this.#presses) return false;
    return this.#lastWord ?? (this.#isJudged ? undefined : false);
  }

  #add(gate: RequestGate, requests: PageRequests): void {
    this.#gates.set(gate, requests);
    if (this.#opener) this.#opener.#add(gate, requests);
    if (this.#state !== "off") void this.#close(gate);
  }

  async #close(gate: RequestGate): Promise<void> {
    if (this.#closed.has(gate)) return;
    this.#closed.add(gate);
    // A frame or a window may go at any time.
    await gate.close(this.#judge).catch(() => this.#gates.delete(gate));
  }

  readonly #judge = async (paused: PausedRequest, gate: RequestGate): Promise<void> => {
    const requests = this.#gates.get(gate) ?? this.#requests;
    const press = this.#presses;
    const answer = (isAllowed: boolean) => {
      if (isAllowed) requests.letGo(paused);
      gate.answer(paused, isAllowed);
    };
    if (await requests.isFree(paused)) return answer(true);
    if (this.#verdictFor(press) === undefined) {
      const request = await requests.describe(paused);
      // It may be over meanwhile.
      if (this.#verdictFor(press) === undefined) return this.#held.add(request, answer);
    }
    answer(this.#verdictFor(press) ?? false);
  };

  readonly #asKeeper: PageWithWorkers = {
    isOfSite: (origin) => [...this.#gates.values()].some((requests) => requests.isOfSite(origin)),
    // No page hears of it by that number.
    receive: (paused, gate) => void this.#judge({ ...paused, networkId: undefined }, gate),
  };
}
