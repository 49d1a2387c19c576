import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { publicSite } from "#common/net/public-site.ts";
import type { HeldSending } from "#common/operations/page-driver-operations.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { LoadingRequests } from "./loading-requests.ts";
import { answersNotice } from "./notice-answers.ts";
import { actsWhenFetched, saysChange, saysReading } from "./sent-paths.ts";

type SentRequest = Pick<Protocol.Network.Request, "url" | "method" | "postData" | "hasPostData">;

const judged = ["Document", "XHR", "Fetch", "Ping", "Image"] as const;
const reads = /^(?:GET|HEAD|OPTIONS)$/i;
/** Forms can't use that method, so some name it in a field. */
const deletes = /^DELETE |_method\W{1,4}delete/i;

/** The browser may tell of a new page only after the page's first requests. */
const lateNewsMs = 100;
/** Some pages send only seconds after a press. */
const afterPressMs = 3000;
/** Those that let one take it back wait longer. */
const longestUndoMs = 30_000;

const longestContent = 20_000;

interface Held {
  sending: HeldSending;
  answer(isAllowed: boolean): void;
  /** Nothing more can speak for it. */
  isDue: boolean;
}

/** While it holds a page, what the page sends to change something waits for an answer. */
export class SendingHold {
  readonly #addressOf: () => string;
  readonly #loading: LoadingRequests;
  readonly #sessions = new Set<DevToolsSession>();
  #opener: SendingHold | undefined;
  #turnedOn: (() => void)[] = [];
  /** "after": the press is over, but something may still come of it. */
  #state: "off" | "press" | "after" = "off";
  #presses = 0;
  #endedAt = 0;
  /** Somebody goes on to judge what comes after the press. */
  #isWatched = false;
  readonly #sockets = new Set<string>();
  #ending: NodeJS.Timeout | undefined;
  #frame = "";
  #mayPass = false;
  readonly #allowedPlaces = new Set<string>();
  #waiting: Held[] = [];
  #wake = () => {};

  /** `addressOf` gives the address that the page shows. */
  constructor(addressOf: () => string, loading: LoadingRequests) {
    this.#addressOf = addressOf;
    this.#loading = loading;
  }

  get isHolding(): boolean {
    return this.#state === "press";
  }

  /** Whether the page could send something through a connection that stays open: that can't be held. */
  get hasSocket(): boolean {
    return this.#sockets.size > 0;
  }

  /** To be called for the page and each of its frames. */
  hear(session: DevToolsSession): void {
    this.#sessions.add(session);
    session.on("Network.webSocketCreated", ({ requestId }) => this.#sockets.add(requestId));
    session.on("Network.webSocketClosed", ({ requestId }) => this.#sockets.delete(requestId));
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#sockets.clear();
    });
    if (this.#state !== "off") void this.#turnOn(session);
  }

  /** To be called before a window begins that another page has opened: a press there may send its form here. */
  follow(opener: SendingHold): void {
    this.#opener = opener;
    if (opener.#state !== "off") for (const session of this.#sessions) void opener.#turnOn(session);
  }

  /** `frame` is the address of the document that is pressed, where it isn't the page's own. */
  async begin(frame = ""): Promise<void> {
    this.giveWay();
    this.end();
    this.#state = "press";
    this.#presses++;
    this.#frame = frame;
    this.#loading.end();
    await Promise.all([...this.#sessions].map((session) => this.#turnOn(session)));
  }

  /**
   * The press is over. What still waits was never allowed, and neither is what the page sends a little later, unless somebody goes on
   * to judge it.
   */
  release(isWatched = false): void {
    if (!this.isHolding) return this.giveWay();
    if (!isWatched) this.answer(false);
    this.#isWatched = isWatched;
    this.#state = "after";
    this.#endedAt = performance.now();
    this.#wake();
    this.#ending = setTimeout(() => this.end(), longestUndoMs).unref();
  }

  /** To be called before anything else is done in the page. */
  giveWay(): void {
    if (this.#state === "after") this.end();
    this.#opener?.giveWay();
  }

  end(): void {
    clearTimeout(this.#ending);
    this.answer(false);
    this.#state = "off";
    this.#isWatched = false;
    this.#mayPass = false;
    this.#allowedPlaces.clear();
    this.#wake();
    for (const turnOff of this.#turnedOn.splice(0)) turnOff();
  }

  /** The first that waits for an answer, or null at the end. */
  async next(): Promise<HeldSending | null> {
    const findDue = () => this.#waiting.find(({ isDue }) => isDue);
    const press = this.#presses;
    const isOn = () => press === this.#presses && (this.isHolding || this.#isWatched);
    while (isOn() && !findDue()) await new Promise<void>((resolve) => (this.#wake = resolve));
    return (isOn() && findDue()?.sending) || null;
  }

  /** For all that waits and all that comes, as one press often sends several times; or only for what is sent to one place. */
  answer(isAllowed: boolean, place?: string): void {
    if (place === undefined) this.#mayPass ||= isAllowed;
    else if (isAllowed) this.#allowedPlaces.add(place);
    const isMeant = ({ sending }: Held) => place === undefined || sending.place === place;
    const answered = this.#waiting.filter(isMeant);
    this.#waiting = this.#waiting.filter((held) => !isMeant(held));
    for (const { answer } of answered) answer(isAllowed);
  }

  async #turnOn(session: DevToolsSession): Promise<void> {
    const stopHearing = session.on("Fetch.requestPaused", (paused) => void this.#judge(session, paused));
    // What a site's service worker passes on would go past here.
    const passWorker = (bypass: boolean) => session.send("Network.setBypassServiceWorker", { bypass }).catch(() => {});
    this.#turnedOn.push(() => {
      stopHearing();
      session.send("Fetch.disable").catch(() => {});
      void passWorker(false);
    });
    // A frame may go at any time.
    await Promise.all([passWorker(true), session.send("Fetch.enable", { patterns: judged.map((resourceType) => ({ resourceType })) }).catch(() => {})]);
  }

  async #judge(session: DevToolsSession, { requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const answer = (isAllowed: boolean) => {
      const reply = isAllowed ? session.send("Fetch.continueRequest", { requestId }) : session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      // The page may have turned elsewhere in the meantime.
      reply.catch(() => {});
    };
    const { host = "", pathname = "", search = "" } = URL.parse(request.url) ?? {};
    const isDocument = resourceType === "Document";
    const isDeletion = deletes.test(`${request.method} ${request.postData}`);
    // Some sites take everything at one address.
    const [, operation = ""] = /"(?:operationName|method|action)"\s*:\s*"([\w.-]{1,80})"/.exec(request.postData ?? "") ?? [];
    const place = `${isDeletion ? "delete " : ""}${host}${pathname}${operation && `/${operation}`}`;
    if (this.#mayPass || this.#allowedPlaces.has(place) || (!isDeletion && this.#isFree(request, isDocument))) return answer(true);
    const content = `${pathname}${search}\n${request.postData ?? ""}`.slice(0, longestContent);
    const held: Held = { sending: { host, path: pathname, isDeletion, place, content }, answer, isDue: !reads.test(request.method) && (isDocument || saysChange(pathname)) };
    this.#waiting.push(held);
    if (!held.isDue) await sleep(lateNewsMs);
    const isOfLoading = !held.isDue && this.#loading.hasLike(request);
    if (isOfLoading || !(this.isHolding || this.#isWatched)) {
      this.#waiting = this.#waiting.filter((other) => other !== held);
      return answer(isOfLoading);
    }
    held.isDue = true;
    this.#wake();
  }

  /** Only what plainly reads, measures or answers a cookie notice: all else is judged. */
  #isFree({ url, method, postData = "", hasPostData = false }: SentRequest, isDocument: boolean): boolean {
    const isOwn = [this.#addressOf(), this.#frame].map(publicSite).includes(publicSite(url));
    const isLate = this.#state === "after" && (this.#isWatched || performance.now() - this.#endedAt > afterPressMs);
    if (reads.test(method)) return (isDocument ? isLate : !isOwn) || !actsWhenFetched(url);
    const { pathname = "" } = URL.parse(url) ?? {};
    if (answersNotice(pathname, postData)) return true;
    if (isDocument) return false;
    const isChange = saysChange(pathname);
    // Scripts also report to their makers how a page runs.
    if (!isOwn) return !isChange;
    // Pages go on to tell their site that they are still open.
    const isSignOfLife = isLate && !hasPostData && !/\d/.test(pathname);
    return method === "POST" && (saysReading(pathname, postData) || (!isChange && (isSignOfLife || isGraphQuery(postData))));
  }
}

/** Sites with such an interface send reading and changing to the same address. */
function isGraphQuery(body: string): boolean {
  try {
    const requests = [JSON.parse(body)].flat() as { query?: unknown }[];
    return requests.every(({ query }) => typeof query === "string" && !/(?:^|\})[\s,]*(?:#.*[\s,]*)*mutation\b/.test(query));
  } catch {
    return false;
  }
}
