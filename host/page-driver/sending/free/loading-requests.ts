import type { Protocol } from "devtools-protocol";
import { keepNewest } from "#common/keep-newest.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { bodyOf } from "../request-body.ts";
import { areAlike, partsOf, placeOf, type RequestParts, type SentRequest } from "../request-likeness.ts";
import type { UntouchedDocuments } from "./untouched-documents.ts";

/** Some pages send something new all the time. */
const mostPlaces = 5000;
const mostAtOnePlace = 50;

/** What pages have sent before anybody did anything in them. The next page of the site may be pressed before it has sent the same. */
const sentByPlace = new Map<string, RequestParts[]>();
/** Where their beacons went. */
const counters = new Set<string>();

/** What a page has sent before anybody did anything in it. */
export class LoadingRequests {
  readonly #untouched: UntouchedDocuments;

  constructor(untouched: UntouchedDocuments) {
    this.#untouched = untouched;
  }

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    // Requests of workers don't name it.
    const ownerLoaderId = this.#untouched.pageLoaderId;
    session.on("Network.requestWillBeSent", ({ requestId, request, type, loaderId, frameId }) => {
      const isLeaving = type === "Document" && (request.method !== "GET" || this.#untouched.isPage(frameId));
      if (isLeaving || !this.#untouched.includes(loaderId || ownerLoaderId)) return;
      if (type === "Ping") counters.add(placeOf(request));
      void this.#read(session, requestId, request);
    });
  }

  /** Whether it was such a request, but for chance and for what was typed into an empty field. */
  hasLike(request: SentRequest): boolean {
    const { place, fields } = partsOf(request);
    return sentByPlace.get(place)?.some((sent) => areAlike(fields, sent.fields)) ?? false;
  }

  /** Whether a beacon went to the same place, with whatever it had to tell. */
  hasCounter(request: Protocol.Network.Request): boolean {
    return counters.has(placeOf(request));
  }

  async #read(session: DevToolsSession, requestId: string, request: Protocol.Network.Request): Promise<void> {
    const isUntold = request.hasPostData && request.postData === undefined;
    const told = isUntold ? await session.send("Network.getRequestPostData", { requestId }).catch(() => null) : request;
    if (!told) return;
    this.note({ ...request, body: bodyOf({ ...request, postData: told.postData }) });
  }

  note(request: SentRequest): void {
    const { place, fields } = partsOf(request);
    const sent = sentByPlace.get(place) ?? [];
    if (sent.length >= mostAtOnePlace || sent.some((other) => areAlike(fields, other.fields))) return;
    sentByPlace.set(place, [...sent, { place, fields }]);
    keepNewest(sentByPlace, mostPlaces);
  }
}
