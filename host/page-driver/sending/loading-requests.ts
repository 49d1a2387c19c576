import type { Protocol } from "devtools-protocol";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { bodyOf } from "./request-body.ts";
import { areAlike, partsOf, type RequestParts } from "./request-likeness.ts";
import type { UntouchedDocuments } from "./untouched-documents.ts";

/** Some pages send something new all the time. */
const mostPlaces = 1000;
const mostAtOnePlace = 50;

/** What a page has sent before anybody did anything in it. */
export class LoadingRequests {
  readonly #untouched: UntouchedDocuments;
  readonly #sent = new Map<string, RequestParts[]>();

  constructor(untouched: UntouchedDocuments) {
    this.#untouched = untouched;
  }

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    session.on("Network.requestWillBeSent", ({ requestId, request, type, loaderId, frameId }) => {
      const isLeaving = type === "Document" && (request.method !== "GET" || this.#untouched.isPage(frameId));
      if (!isLeaving && this.#untouched.includes(loaderId)) void this.#note(session, requestId, request);
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#sent.clear();
    });
  }

  /** Whether it was such a request, but for other numbers and for what was typed into an empty field. */
  hasLike(request: Protocol.Network.Request): boolean {
    const { place, fields } = partsOf({ ...request, body: bodyOf(request) });
    return this.#sent.get(place)?.some((sent) => areAlike(fields, sent.fields)) ?? false;
  }

  async #note(session: DevToolsSession, requestId: string, request: Protocol.Network.Request): Promise<void> {
    const isUntold = request.hasPostData && request.postData === undefined;
    const told = isUntold ? await session.send("Network.getRequestPostData", { requestId }).catch(() => null) : request;
    if (!told) return;
    const { place, fields } = partsOf({ ...request, body: bodyOf({ ...request, postData: told.postData }) });
    const sent = this.#sent.get(place) ?? [];
    if (this.#sent.size >= mostPlaces || sent.length >= mostAtOnePlace || sent.some((other) => areAlike(fields, other.fields))) return;
    this.#sent.set(place, [...sent, { place, fields }]);
  }
}
