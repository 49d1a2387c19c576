import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { HeldSending } from "#common/operations/page-driver-operations.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { isContribution } from "./contributions.ts";
import type { LoadingRequests } from "./loading-requests.ts";
import type { StrangeSites } from "./strange-sites.ts";

const changing = ["Document", "XHR", "Fetch", "Ping"] as const;
const reads = /^(?:GET|HEAD|OPTIONS)$/i;
/** Pages measure, search and read all the time, many with the method that is meant for changes. */
const readingPath = pathWith(
  "search|query|find|filters?|sort|suggest(?:ions?)?|autocomplete|lookup|calc(?:ulate|ulator|ulation)?|quotes?|prices?|estimates?|rates?|details?|options?|availability|"
    + "preview|list|load|more|get|fetch|track(?:ing)?|logs?|events?|clicks?|views?|metrics?|analytics|beacon|ping|heartbeat|telemetry|collect|rum|csp(?:-report)?",
);
const changingPath = pathWith(
  "order|buy|purchase|pay(?:ment)?|checkout|book|reserve|delete|remove|cancel|close|send|save|update|edit|create|add|new|submit|confirm|approve|accept|transfer|subscribe|unsubscribe|publish|post",
);

/** What one site tells another of somebody who has signed in. */
const identity = /eyJ[\w-]*\.eyJ/;

/** The browser may tell of a new page only after the page's first requests. */
const lateNewsMs = 100;

interface Held {
  sending: HeldSending;
  answer(isAllowed: boolean): void;
  /** Nothing more can speak for it. */
  isDue: boolean;
}

/** While it holds a page, what the page sends to its own site to change something waits for an answer, unless the site is a strange one. */
export class SendingHold {
  readonly #siteOf: () => string;
  readonly #loading: LoadingRequests;
  readonly #strangeSites: StrangeSites;
  readonly #sessions = new Set<DevToolsSession>();
  #turnedOn: (() => void)[] = [];
  #isHolding = false;
  #mayPass = false;
  #knowsOwner = false;
  #waiting: Held[] = [];
  #wake = () => {};

  /** `siteOf` gives the host of the page. */
  constructor(siteOf: () => string, loading: LoadingRequests, strangeSites: StrangeSites) {
    this.#siteOf = siteOf;
    this.#loading = loading;
    this.#strangeSites = strangeSites;
  }

  get isHolding(): boolean {
    return this.#isHolding;
  }

  /** To be called for the page and each of its frames. */
  hear(session: DevToolsSession): void {
    this.#sessions.add(session);
    if (this.#isHolding) void this.#turnOn(session);
  }

  async begin(knowsOwner = false): Promise<void> {
    if (this.#isHolding) this.end();
    this.#isHolding = true;
    this.#mayPass = false;
    this.#knowsOwner = knowsOwner;
    this.#loading.end();
    await Promise.all([...this.#sessions].map((session) => this.#turnOn(session)));
  }

  /** What still waits was never allowed. */
  end(): void {
    this.answer(false);
    this.#isHolding = false;
    this.#wake();
    for (const turnOff of this.#turnedOn.splice(0)) turnOff();
  }

  /** The first that waits for an answer, or null at the end. */
  async next(): Promise<HeldSending | null> {
    const findDue = () => this.#waiting.find(({ isDue }) => isDue);
    while (this.#isHolding && !findDue()) await new Promise<void>((resolve) => (this.#wake = resolve));
    return findDue()?.sending ?? null;
  }

  /** For all that waits. Once allowed, the rest passes too: one press often sends several times. */
  answer(isAllowed: boolean): void {
    this.#mayPass ||= isAllowed;
    for (const { answer } of this.#waiting.splice(0)) answer(isAllowed);
  }

  async #turnOn(session: DevToolsSession): Promise<void> {
    const stopHearing = session.on("Fetch.requestPaused", (paused) => void this.#judge(session, paused));
    this.#turnedOn.push(() => {
      stopHearing();
      session.send("Fetch.disable").catch(() => {});
    });
    // A frame may go at any time.
    await session.send("Fetch.enable", { patterns: changing.map((resourceType) => ({ resourceType })) }).catch(() => {});
  }

  async #judge(session: DevToolsSession, { requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const answer = (isAllowed: boolean) => {
      const reply = isAllowed ? session.send("Fetch.continueRequest", { requestId }) : session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      // The page may have turned elsewhere in the meantime.
      reply.catch(() => {});
    };
    if (this.#mayPass || reads.test(request.method)) return answer(true);
    const { host = "", pathname = "" } = URL.parse(request.url) ?? {};
    // A page that knows the owner could also pass on who he is.
    const isStrange = !this.#knowsOwner && [host, this.#siteOf()].every((site) => this.#strangeSites.has(site));
    const isDocument = resourceType === "Document";
    // Scripts also report to their makers how a page runs.
    if (isStrange && !isContribution(isDocument ? pathname : "", request.postData) && !identity.test(request.postData ?? "")) return answer(true);
    const isChanging = changingPath.test(pathname);
    const isAside = !isDocument && (host !== this.#siteOf() || (readingPath.test(pathname) && !isChanging) || isGraphQuery(request.postData));
    if (isAside) return answer(true);
    const held: Held = { sending: { host, path: pathname }, answer, isDue: isDocument || isChanging };
    this.#waiting.push(held);
    if (!held.isDue) await sleep(lateNewsMs);
    if (!held.isDue && this.#loading.hasLike(request)) {
      this.#waiting = this.#waiting.filter((other) => other !== held);
      return answer(true);
    }
    held.isDue = true;
    this.#wake();
  }
}

function pathWith(words: string): RegExp {
  return new RegExp(`(?:^|[^a-z])(?:${words})(?:$|[^a-z])`, "i");
}

/** Sites with such an interface send reading and changing to the same address. */
function isGraphQuery(body = ""): boolean {
  try {
    const requests = [JSON.parse(body)].flat() as { query?: unknown }[];
    return requests.every(({ query }) => typeof query === "string" && !/(?:^|\})\s*(?:#.*\s*)*mutation\b/.test(query));
  } catch {
    return false;
  }
}
