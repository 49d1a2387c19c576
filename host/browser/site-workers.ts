import type { Protocol } from "devtools-protocol";
import { setNewest } from "#common/keep-newest.ts";
import type { DevToolsPipe } from "./devtools-pipe.ts";
import { OpenSockets } from "./open-sockets.ts";
import type { DevToolsSession } from "./page-session.ts";
import { RequestGate, type PausedRequest } from "./request-gate.ts";
import { shutSideDoors } from "./side-doors.ts";
import { holdWorkerClosings } from "./socket-closings.ts";
import { SocketGate, type MessageGate, type SentMessage } from "./socket-gate.ts";
import { soon } from "./soon.ts";

/** A page, and what it does with requests that workers of its sites send while it keeps them. */
export interface PageWithWorkers {
  /** Whether a step there is being judged. It goes before pages that are only kept for what they could send. */
  isJudged(): boolean;
  /** Nobody has done anything yet in the pages of that site. */
  isLoading(origin: string): boolean;
  isOfSite(origin: string): boolean;
  /** `isPassedOn`: a page has asked for it, and not the worker itself. `origin`: the worker's site, which may be that of a page held with this one. */
  receive(paused: PausedRequest, gate: RequestGate, isPassedOn: boolean, origin: string): void;
  /** Also while nobody keeps the worker. */
  receiveMessage(message: SentMessage, gate: MessageGate, origin: string): void;
  receiveOpening(url: string, gate: SocketGate, origin: string): void;
  reload(): void;
}

interface SiteWorker {
  type: "shared_worker" | "service_worker";
  url: string;
  origin: string;
  session: DevToolsSession;
  gate: RequestGate;
  sockets: OpenSockets;
  socketGate: SocketGate;
  /** Before that it sends nothing, and the browser forgets a limit for its sockets. */
  isReady: boolean;
}

const mostAsked = 1000;
/** The origin of a worker that was written into its own address. */
const ofNoSite = "null";

/** Shared workers and service workers: they belong to all pages of their site, and no page's session tells of what they send. */
export class SiteWorkers {
  readonly #pipe: DevToolsPipe;
  readonly #running = new Map<string, SiteWorker>();
  readonly #pages = new Set<PageWithWorkers>();
  readonly #keepers = new Set<PageWithWorkers>();
  /** By request, the pages that have made it. */
  readonly #askers = new Map<string, Set<PageWithWorkers>>();
  /** Nothing once the browser has ended. */
  #following: Promise<DevToolsSession | undefined> | undefined;

  constructor(pipe: DevToolsPipe) {
    this.#pipe = pipe;
  }

  /** To be called for a page and each of its frames, before they begin. */
  hear(session: DevToolsSession, page: PageWithWorkers): void {
    this.#following ??= this.#follow().catch(() => undefined);
    this.#pages.add(page);
    session.on("Network.requestWillBeSent", ({ request }) => {
      const key = keyOf(request);
      const askers = this.#askers.get(key) ?? new Set();
      setNewest(this.#askers, key, askers.add(page), mostAsked);
    });
  }

  /** To be called when the page is gone. */
  forget(page: PageWithWorkers): void {
    this.#pages.delete(page);
  }

  /** Whether one of the page's shared workers has a connection that can't be held. */
  haveSocket(page: PageWithWorkers): boolean {
    const canPass = ({ sockets, socketGate }: SiteWorker) => (socketGate.canClose ? sockets.areOfOtherKind : sockets.areThere);
    return [...this.#running.values()].some((worker) => canPass(worker) && page.isOfSite(worker.origin));
  }

  /** From now on the page gets what the workers of its sites send. */
  async keep(page: PageWithWorkers): Promise<void> {
    this.#keepers.add(page);
    const browser = await this.#following;
    // A page is also kept while its browser closes.
    await browser?.send("Target.setAutoAttach", following("shared_worker", "service_worker")).catch(() => {});
    await Promise.all([...this.#running.values()].map((worker) => this.#close(worker)));
  }

  /**
   * The service workers stay followed, though the browser then never ends them: of one that nobody follows any more, it loses what pages ask, and
   * their shared workers never start.
   */
  release(page: PageWithWorkers): void {
    if (!this.#keepers.delete(page) || this.#keepers.size > 0) return;
    for (const { session, gate, socketGate } of this.#running.values()) {
      gate.open(this.#receive);
      socketGate.open();
      block(session, []);
    }
  }

  readonly #receive = async (paused: PausedRequest, gate: RequestGate) => {
    const worker = [...this.#running.values()].find((running) => running.gate === gate);
    const keeper = worker && this.#keeperOf(worker);
    const isKeepers = worker && keeper && !(await this.#isForAnother(keeper, worker, paused));
    if (isKeepers && this.#keepers.has(keeper)) keeper.receive(paused, gate, isPassedOn(worker, paused), worker.origin);
    else gate.answer(paused, true);
  };

  #keeperOf({ origin }: SiteWorker): PageWithWorkers | undefined {
    const keepers = [...this.#keepers].filter((page) => origin === ofNoSite || page.isOfSite(origin));
    return keepers.findLast((page) => page.isJudged()) ?? keepers.at(-1);
  }

  async #close(worker: SiteWorker): Promise<void> {
    const { session, url, gate, socketGate } = worker;
    const keeper = this.#keeperOf(worker);
    const isKept = worker.isReady && keeper !== undefined;
    const closeSockets = () => (keeper?.isJudged() && !keeper.isLoading(worker.origin) ? socketGate.shutToNew() : socketGate.close());
    // One that a page has written itself begins so fast that its gate may come too late.
    if (isKept && !url.startsWith("http")) block(session, ["*"]);
    // A worker may end at any time.
    await Promise.all([gate.close(this.#receive).catch(() => {}), isKept && closeSockets()]);
  }

  #receiveMessage(worker: SiteWorker, message: SentMessage): void {
    const { origin, socketGate } = worker;
    const keeper = socketGate.isClosed && this.#keeperOf(worker);
    const pages = keeper ? [keeper] : [...this.#pages].filter((page) => page.isOfSite(origin));
    for (const page of pages) page.receiveMessage(message, socketGate, origin);
  }

  /** What it was to send is gone only with it, and its page has to begin anew. */
  #end(worker: SiteWorker, targetId: string): void {
    const keeper = this.#keeperOf(worker);
    this.#pipe.session().send("Target.closeTarget", { targetId }).then(() => keeper?.reload(), () => {});
  }

  /** A service worker also passes on what other pages of the site ask for. */
  async #isForAnother(page: PageWithWorkers, worker: SiteWorker, paused: PausedRequest): Promise<boolean> {
    if (!isPassedOn(worker, paused)) return false;
    // A page that is held opens its addresses past the worker.
    if (Object.keys(paused.request.headers).some((name) => name.toLowerCase() === "upgrade-insecure-requests")) return true;
    const isAsked = () => [...(this.#askers.get(keyOf(paused.request)) ?? [])].some((asker) => asker !== page) || undefined;
    return (await soon(isAsked, 500)) ?? false;
  }

  async #follow(): Promise<DevToolsSession> {
    const { sessionId } = await this.#pipe.session().send("Target.attachToBrowserTarget");
    const browser = this.#pipe.session(sessionId);
    browser.on("Target.attachedToTarget", (target) => this.#add(target));
    browser.on("Target.detachedFromTarget", (gone) => {
      this.#running.delete(gone.sessionId);
      this.#pipe.endSession(gone.sessionId);
    });
    await browser.send("Target.setAutoAttach", following("shared_worker"));
    return browser;
  }

  #add({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): void {
    const session = this.#pipe.session(sessionId);
    const { type, url, targetId } = targetInfo;
    const worker: SiteWorker = {
      type: type === "service_worker" ? type : "shared_worker",
      url,
      origin: URL.parse(url)?.origin ?? "",
      session,
      gate: new RequestGate(session),
      sockets: new OpenSockets(),
      socketGate: new SocketGate(() => this.#end(worker, targetId)),
      isReady: false,
    };
    this.#running.set(sessionId, worker);
    shutSideDoors(session);
    holdWorkerClosings(session, (message, gate) => {
      const keeper = this.#keeperOf(worker);
      if (keeper) keeper.receiveMessage(message, gate, worker.origin);
      else void gate.answer(message, true);
    });
    worker.sockets.hear(session);
    worker.socketGate.hear(session, {
      receiveMessage: (message) => this.#receiveMessage(worker, message),
      receiveOpening: (url) => this.#keeperOf(worker)?.receiveOpening(url, worker.socketGate, worker.origin),
    });
    if (this.#keepers.size > 0) void this.#close(worker);
    void this.#begin(worker);
  }

  async #begin(worker: SiteWorker): Promise<void> {
    const { session } = worker;
    await session.send("Network.enable", { maxTotalBufferSize: 0 }).catch(() => {});
    worker.isReady = true;
    if (this.#keepers.size > 0) await this.#close(worker);
    session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
  }
}

/** What a service worker sends by itself bears its own address. */
function isPassedOn({ type, url }: SiteWorker, { request }: PausedRequest): boolean {
  return type === "service_worker" && request.headers["Referer"] !== url;
}

function block(session: DevToolsSession, urls: string[]): void {
  session.send("Network.setBlockedURLs", { urls }).catch(() => {});
}

function following(...types: SiteWorker["type"][]): Protocol.Target.SetAutoAttachRequest {
  return { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [...types.map((type) => ({ type })), { exclude: true }] };
}

function keyOf({ method, url }: Protocol.Network.Request): string {
  return `${method} ${url}`;
}
