import type { Protocol } from "devtools-protocol";
import type { DevToolsSession } from "./page-session.ts";
import { withShortReferrer } from "./short-referrer.ts";

export type PausedRequest = Protocol.Fetch.RequestPausedEvent;
export type GateKeeper = (paused: PausedRequest, gate: RequestGate) => void;

/** What a server has said before. */
export interface KnownAnswer {
  status: number;
  headers: Protocol.Fetch.HeaderEntry[];
  /** In base64. */
  body: string;
}

const everything = [{}];
/** No address is like it. */
const nothing = [{ urlPattern: "none:" }];

/**
 * To be called as soon as the browser tells of a page, frame or worker. Later on, it gives a shared worker no gate, nor what a page
 * fetches before anybody wants to see it.
 */
export function layOpenGate(session: DevToolsSession): void {
  session.send("Fetch.enable", { patterns: nothing }).catch(() => {});
}

/** Where the requests of one page, frame or worker leave. While somebody keeps it, each one waits for his answer. */
export class RequestGate {
  readonly #session: DevToolsSession;
  #keeper: GateKeeper | undefined;

  constructor(session: DevToolsSession) {
    this.#session = session;
    session.on("Fetch.requestPaused", (paused) => {
      // A socket only opens: what goes through it has a gate of its own.
      if (this.#keeper && paused.resourceType !== "WebSocket") this.#keeper(paused, this);
      else this.answer(paused, true);
    });
    layOpenGate(session);
  }

  /** Rejects when what it belonged to is gone. */
  async close(keeper: GateKeeper): Promise<void> {
    this.#keeper = keeper;
    this.#bypassServiceWorker(true);
    await this.#session.send("Fetch.enable", { patterns: everything });
  }

  /** Somebody else may keep it by now. */
  open(keeper: GateKeeper): void {
    if (this.#keeper !== keeper) return;
    this.#keeper = undefined;
    this.#bypassServiceWorker(false);
    layOpenGate(this.#session);
  }

  /** See `withShortReferrer`. */
  answer({ requestId, request }: PausedRequest, isAllowed: boolean, hasSecretReferrer = false): void {
    const headers = withShortReferrer(request, hasSecretReferrer);
    const reply = isAllowed
      ? this.#session.send("Fetch.continueRequest", { requestId, ...(headers && { headers }) })
      : this.#session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    // The page may have turned elsewhere in the meantime.
    reply.catch(() => {});
  }

  /** The server hears nothing of it. */
  answerAsBefore({ requestId }: PausedRequest, { status, headers, body }: KnownAnswer): void {
    this.#session.send("Fetch.fulfillRequest", { requestId, responseCode: status, responseHeaders: headers, body }).catch(() => {});
  }

  /** What it passes on comes to its own gate, where less is known of it. A page that is busy answers late, so nobody waits for that. */
  #bypassServiceWorker(bypass: boolean): void {
    this.#session.send("Network.setBypassServiceWorker", { bypass }).catch(() => {});
  }
}
