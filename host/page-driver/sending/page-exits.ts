import { setTimeout as sleep } from "node:timers/promises";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { RequestGate } from "../../browser/request-gate.ts";
import type { PageWithWorkers, SiteWorkers } from "../../browser/site-workers.ts";
import { SocketGate } from "../../browser/socket-gate.ts";
import type { JudgedRequest } from "./free/free-requests.ts";
import type { PageRequests } from "./page-requests.ts";
import type { SendingJudge } from "./sending-judge.ts";

const longestOthersMs = 500;

/** All ways by which something leaves a page. While they are closed, it waits for the page's judge. */
export class PageExits {
  readonly #requests: PageRequests;
  readonly #judge: SendingJudge;
  readonly #siteWorkers: SiteWorkers | undefined;
  /** Also those of pages that are held with this one, each with what is known of its page. */
  readonly #gates = new Map<RequestGate, PageRequests>();
  readonly #closed = new Set<RequestGate>();
  readonly #sockets: SocketGate;

  constructor(requests: PageRequests, judge: SendingJudge, siteWorkers: SiteWorkers | undefined) {
    this.#requests = requests;
    this.#judge = judge;
    this.#siteWorkers = siteWorkers;
    this.#sockets = new SocketGate((prepare) => requests.reloading.run(prepare));
    requests.onNextPage(() => void this.#sockets.openToNew());
  }

  get gates(): ReadonlyMap<RequestGate, PageRequests> {
    return this.#gates;
  }

  /** Whether the page has a connection that can't be held. */
  get haveSocket(): boolean {
    return this.#requests.hasSocket(this.#sockets.canClose);
  }

  /** Whether a worker of its sites has one. */
  get haveWorkerSocket(): boolean {
    return this.#siteWorkers?.haveSocket(this.#asKeeper) ?? false;
  }

  /** To be called for the page, its frames and its workers. `findJudge`: the page may be held with another one. */
  hearSockets(session: DevToolsSession, findJudge: () => SendingJudge): void {
    this.#sockets.hear(session, {
      receiveMessage: (message) => void findJudge().judgeMessage(message, this.#requests, this.#sockets),
      receiveOpening: (url) => findJudge().judgeOpening(url, this.#requests, this.#sockets),
    });
  }

  /** To be called for the page and its frames. */
  hearSiteWorkers(session: DevToolsSession): void {
    this.#siteWorkers?.hear(session, this.#asKeeper);
  }

  add(gate: RequestGate, requests: PageRequests): void {
    this.#gates.set(gate, requests);
  }

  /** For a page that is no longer held with this one. */
  giveBack(others: PageExits): void {
    for (const gate of others.#gates.keys()) {
      this.#openGate(gate);
      this.#gates.delete(gate);
      others.#closed.delete(gate);
    }
  }

  async close(): Promise<void> {
    const closeGates = (areOwn: boolean) => {
      const gates = [...this.#gates].filter(([, requests]) => (requests === this.#requests) === areOwn);
      return Promise.all(gates.map(([gate]) => this.closeGate(gate)));
    };
    // Another page may stand still, such as one that shows a dialog.
    const others = Promise.race([closeGates(false), sleep(longestOthersMs, undefined, { ref: false })]);
    await Promise.all([closeGates(true), others, this.closeSockets(), this.#siteWorkers?.keep(this.#asKeeper)]);
  }

  async closeGate(gate: RequestGate): Promise<void> {
    if (this.#closed.has(gate)) return;
    this.#closed.add(gate);
    // A frame or a window may go at any time.
    await gate.close(this.#receive).catch(() => this.#gates.delete(gate));
  }

  closeSockets(): Promise<void> {
    return this.#sockets.close();
  }

  /** While it is pressed, the page opens no new ones unseen. */
  shutToNewSockets(): Promise<void> {
    return this.#sockets.shutToNew();
  }

  open(): void {
    this.openAllButGates();
    for (const gate of this.#gates.keys()) this.#openGate(gate);
  }

  /** For the owner: what goes through sockets and shared workers can't be told from his. */
  openAllButGates(): void {
    this.#sockets.open();
    this.#siteWorkers?.release(this.#asKeeper);
  }

  /** To be called when the page is gone. Its workers may live on. */
  forgetPage(): void {
    this.#siteWorkers?.forget(this.#asKeeper);
  }

  #openGate(gate: RequestGate): void {
    this.#closed.delete(gate);
    gate.open(this.#receive);
  }

  readonly #receive = (paused: JudgedRequest, gate: RequestGate, requests = this.#gates.get(gate) ?? this.#requests): void => {
    void this.#judge.judge(paused, requests, async (isAllowed) => {
      const known = isAllowed ? await requests.files.answerAgain(paused) : undefined;
      if (known) gate.answerAsBefore(paused, known);
      else gate.answer(paused, isAllowed, requests.tellsNewAddress(paused));
    });
  };

  /** What is known of the pages of a site. One in which somebody has done something goes before those that only load. */
  #requestsOf(origin: string): PageRequests {
    const pages = [...this.#gates.values()].filter((requests) => requests.origins.include(origin));
    return pages.find((requests) => !requests.areOfLoadingPage) ?? pages[0] ?? this.#requests;
  }

  readonly #asKeeper: PageWithWorkers = {
    isJudged: () => this.#judge.hasPress,
    isLoading: (origin) => this.#requestsOf(origin).areOfLoadingPage,
    isOfSite: (origin) => [...this.#gates.values()].some((requests) => requests.origins.include(origin)),
    // No page hears of it by that number. A page that is held asks a worker only while it is left.
    receive: (paused, gate, isPassedOn, origin) => {
      this.#receive({ ...paused, networkId: undefined, isBySiteWorker: !isPassedOn }, gate, this.#requestsOf(origin));
    },
    receiveMessage: (message, sockets, origin) => void this.#judge.judgeMessage(message, this.#requestsOf(origin), sockets),
    receiveOpening: (url, sockets, origin) => this.#judge.judgeOpening(url, this.#requestsOf(origin), sockets),
    reload: () => this.#requests.reloading.run(),
  };
}
