import type { Protocol } from "devtools-protocol";
import type { HeldSending } from "#common/operations/page-driver-operations.ts";
import type { DevToolsSession } from "../browser/page-session.ts";

const changing = ["Document", "XHR", "Fetch", "Ping"] as const;
const reads = /^(?:GET|HEAD|OPTIONS)$/i;
/** Pages measure, search and read all the time, many with the method that is meant for changes. */
const readingPath = pathWith(
  "search|query|find|filters?|sort|suggest(?:ions?)?|autocomplete|lookup|calc(?:ulate|ulator|ulation)?|quotes?|prices?|estimates?|rates?|details?|options?|availability|"
    + "preview|list|load|more|get|fetch|status|track(?:ing)?|logs?|events?|clicks?|views?|metrics?|analytics|beacon|ping|heartbeat|telemetry|collect|rum|csp(?:-report)?",
);
const changingPath = pathWith(
  "order|buy|purchase|pay(?:ment)?|checkout|book|reserve|delete|remove|cancel|close|send|save|update|edit|create|add|new|submit|confirm|approve|accept|transfer|subscribe|unsubscribe|publish|post",
);

/** While it holds a page, what the page sends to its own site to change something waits for an answer. */
export class SendingHold {
  readonly #siteOf: () => string;
  readonly #sessions = new Set<DevToolsSession>();
  #turnedOn: (() => void)[] = [];
  #isHolding = false;
  #mayPass = false;
  #waiting: { sending: HeldSending; answer(isAllowed: boolean): void }[] = [];
  #wake = () => {};

  /** `siteOf` gives the host of the page. */
  constructor(siteOf: () => string) {
    this.#siteOf = siteOf;
  }

  /** To be called for the page and each of its frames. */
  hear(session: DevToolsSession): void {
    this.#sessions.add(session);
    if (this.#isHolding) void this.#turnOn(session);
  }

  async begin(): Promise<void> {
    if (this.#isHolding) this.end();
    this.#isHolding = true;
    this.#mayPass = false;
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
    while (this.#isHolding && this.#waiting.length === 0) await new Promise<void>((resolve) => (this.#wake = resolve));
    return this.#waiting[0]?.sending ?? null;
  }

  /** For all that waits. Once allowed, the rest passes too: one press often sends several times. */
  answer(isAllowed: boolean): void {
    this.#mayPass ||= isAllowed;
    for (const { answer } of this.#waiting.splice(0)) answer(isAllowed);
  }

  async #turnOn(session: DevToolsSession): Promise<void> {
    const stopHearing = session.on("Fetch.requestPaused", (paused) => this.#judge(session, paused));
    this.#turnedOn.push(() => {
      stopHearing();
      session.send("Fetch.disable").catch(() => {});
    });
    // A frame may go at any time.
    await session.send("Fetch.enable", { patterns: changing.map((resourceType) => ({ resourceType })) }).catch(() => {});
  }

  #judge(session: DevToolsSession, { requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent): void {
    const answer = (isAllowed: boolean) => {
      const reply = isAllowed ? session.send("Fetch.continueRequest", { requestId }) : session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      // The page may have turned elsewhere in the meantime.
      reply.catch(() => {});
    };
    if (this.#mayPass || reads.test(request.method)) return answer(true);
    const { host = "", pathname = "" } = URL.parse(request.url) ?? {};
    const isAside = () => host !== this.#siteOf() || (readingPath.test(pathname) && !changingPath.test(pathname)) || isGraphQuery(request.postData);
    if (resourceType !== "Document" && isAside()) return answer(true);
    this.#waiting.push({ sending: { host, path: pathname }, answer });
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
