import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { publicSite } from "#common/net/public-site.ts";
import type { ExpectedSending, HeldSending } from "#common/operations/page-driver-operations.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { isContribution } from "./contributions.ts";
import type { LoadingRequests } from "./loading-requests.ts";
import { actsWhenFetched, isAboutOne, saysChange, saysReading } from "./sent-paths.ts";
import type { StrangeSites } from "./strange-sites.ts";

type SentRequest = Pick<Protocol.Network.Request, "url" | "method" | "postData">;

const judged = ["Document", "XHR", "Fetch", "Ping", "Image"] as const;
const reads = /^(?:GET|HEAD|OPTIONS)$/i;
/** Forms can't use that method, so some name it in a field. */
const deletes = /^DELETE |_method\W{1,4}delete/i;

/** What one site tells another of somebody who has signed in. */
const identity = /eyJ[\w-]*\.eyJ/;

/** The browser may tell of a new page only after the page's first requests. */
const lateNewsMs = 100;
/** Some pages send only seconds after a press. */
const afterPressMs = 3000;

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
  readonly #strangeSites: StrangeSites;
  readonly #sessions = new Set<DevToolsSession>();
  #opener: SendingHold | undefined;
  #turnedOn: (() => void)[] = [];
  /** "after": the press is over, and nobody can be asked any more. */
  #state: "off" | "press" | "after" = "off";
  #ending: NodeJS.Timeout | undefined;
  #expected: ExpectedSending = "nothing";
  #frame = "";
  #mayPass = false;
  readonly #allowedPlaces = new Set<string>();
  #waiting: Held[] = [];
  #wake = () => {};

  /** `addressOf` gives the address that the page shows. */
  constructor(addressOf: () => string, loading: LoadingRequests, strangeSites: StrangeSites) {
    this.#addressOf = addressOf;
    this.#loading = loading;
    this.#strangeSites = strangeSites;
  }

  get isHolding(): boolean {
    return this.#state === "press";
  }

  /** To be called for the page and each of its frames. */
  hear(session: DevToolsSession): void {
    this.#sessions.add(session);
    if (this.#state !== "off") void this.#turnOn(session);
  }

  /** To be called before a window begins that another page has opened: a press there may send its form here. */
  follow(opener: SendingHold): void {
    this.#opener = opener;
    if (opener.#state !== "off") for (const session of this.#sessions) void opener.#turnOn(session);
  }

  /** `frame` is the address of the document that is pressed, where it isn't the page's own. */
  async begin(expected: ExpectedSending = "nothing", frame = ""): Promise<void> {
    this.giveWay();
    this.end();
    this.#state = "press";
    this.#expected = expected;
    this.#frame = frame;
    this.#loading.end();
    await Promise.all([...this.#sessions].map((session) => this.#turnOn(session)));
  }

  /** The press is over. What still waits was never allowed, and neither is what the page sends a little later. */
  release(): void {
    if (!this.isHolding) return this.giveWay();
    this.answer(false);
    this.#state = "after";
    this.#wake();
    this.#ending = setTimeout(() => this.end(), afterPressMs).unref();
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
    this.#mayPass = false;
    this.#allowedPlaces.clear();
    this.#wake();
    for (const turnOff of this.#turnedOn.splice(0)) turnOff();
  }

  /** The first that waits for an answer, or null at the end. */
  async next(): Promise<HeldSending | null> {
    const findDue = () => this.#waiting.find(({ isDue }) => isDue);
    while (this.isHolding && !findDue()) await new Promise<void>((resolve) => (this.#wake = resolve));
    return findDue()?.sending ?? null;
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
    const place = `${isDeletion ? "delete " : ""}${host}${pathname}`;
    if (this.#mayPass || this.#allowedPlaces.has(place) || (!isDeletion && this.#isFree(request, isDocument))) return answer(true);
    const content = `${pathname}${search}\n${request.postData ?? ""}`.slice(0, longestContent);
    const held: Held = { sending: { host, path: pathname, isDeletion, place, content }, answer, isDue: !reads.test(request.method) && (isDocument || saysChange(pathname)) };
    this.#waiting.push(held);
    if (!held.isDue) await sleep(lateNewsMs);
    const isOfLoading = !held.isDue && this.#loading.hasLike(request);
    if (isOfLoading || this.#state === "after") {
      this.#waiting = this.#waiting.filter((other) => other !== held);
      return answer(isOfLoading);
    }
    held.isDue = true;
    this.#wake();
  }

  #isFree({ url, method, postData = "" }: SentRequest, isDocument: boolean): boolean {
    const isOwn = [this.#addressOf(), this.#frame].map(publicSite).includes(publicSite(url));
    if (reads.test(method)) return !(isOwn || isDocument) || !actsWhenFetched(url);
    const { pathname = "" } = URL.parse(url) ?? {};
    const isChange = saysChange(pathname);
    if (isOwn && !isChange && !isContribution(postData) && this.#isExpected(url, postData)) return true;
    if (isDocument) return false;
    // Scripts also report to their makers how a page runs.
    return isOwn ? saysReading(pathname, postData) || (!isChange && isGraphQuery(postData)) : !isChange;
  }

  #isExpected(url: string, body: string): boolean {
    // A page that knows the owner could also pass on who he is.
    const isStrange = () => [url, this.#addressOf()].every((address) => this.#strangeSites.has(address)) && !identity.test(body);
    return (this.#expected === "search" && !isAboutOne(URL.parse(url)?.pathname ?? "", body)) || (this.#expected === "answer" && isStrange());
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
