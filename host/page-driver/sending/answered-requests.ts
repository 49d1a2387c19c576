import type { Protocol } from "devtools-protocol";
import { setNewest } from "#common/keep-newest.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { bodyOf } from "./request-body.ts";
import type { SentRequest } from "./request-likeness.ts";

interface Sending<About> {
  session: DevToolsSession;
  request: Protocol.Network.Request;
  about: About;
}

const mostSending = 200;

/** Tells what requests have said once they have an answer: until then, they may be held, and never leave. */
export class AnsweredRequests<About> {
  readonly #tell: (sent: SentRequest, about: About) => void;
  readonly #sending = new Map<string, Sending<About>>();

  constructor(tell: (sent: SentRequest, about: About) => void) {
    this.#tell = tell;
  }

  /** To be called for the page, its frames and its workers. `readAbout` gives null for what nobody has to hear of. */
  hear(session: DevToolsSession, readAbout: (event: Protocol.Network.RequestWillBeSentEvent) => About | null): void {
    session.on("Network.requestWillBeSent", (event) => {
      const about = readAbout(event);
      if (about !== null) setNewest(this.#sending, event.requestId, { session, request: event.request, about }, mostSending);
    });
    session.on("Network.responseReceived", ({ requestId }) => {
      const sending = this.#sending.get(requestId);
      if (sending && this.#sending.delete(requestId)) void this.#read(requestId, sending);
    });
  }

  async #read(requestId: string, { session, request, about }: Sending<About>): Promise<void> {
    const isUntold = request.hasPostData && request.postData === undefined;
    const told = isUntold ? await session.send("Network.getRequestPostData", { requestId }).catch(() => null) : request;
    if (told) this.#tell({ ...request, body: bodyOf({ ...request, postData: told.postData }) }, about);
  }
}
