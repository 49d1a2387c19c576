import type { Protocol } from "devtools-protocol";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import type { PausedRequest } from "../../../browser/request-gate.ts";
import type { SentMessage } from "../../../browser/socket-gate.ts";
import type { CallChain } from "../causes/call-chain.ts";
import { reachesHome } from "../reaches-home.ts";
import { bodyOf } from "../request-body.ts";
import type { BegunRequest } from "../request-news.ts";
import { FetchedFiles } from "./fetched-files.ts";
import { isGraphQuery } from "./graph-queries.ts";
import { OwnRequests } from "./own-requests.ts";
import { UntouchedDocuments } from "./untouched-documents.ts";

export interface JudgedRequest extends PausedRequest {
  /** A worker that pages share has sent it by itself. */
  isBySiteWorker?: boolean;
}

/** What is known of where a request comes from. */
interface RequestSource {
  /** What the page shows, or its opener where it shows nothing yet. */
  address: string;
  /** Those of the page before. */
  originsBefore: Iterable<string>;
  begun: BegunRequest | undefined;
  redirectedFrom: string | undefined;
  /** It doesn't come of the press. */
  isByItself: boolean;
  /** Others have named the address that the page loads from: what it tells meanwhile may be the deed. */
  holdsLoading: boolean;
  /** Its site leads on to something else than the address before has said. */
  leadsElsewhere: boolean;
}

/** Which requests of a page nobody has to judge. Only what the browser knows of them counts, never their words. */
export class FreeRequests {
  readonly #untouched = new UntouchedDocuments();
  readonly #own = new OwnRequests(this.#untouched);
  readonly #files = new FetchedFiles(this.#untouched);

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    this.#untouched.hear(session);
    this.#own.hear(session);
    this.#files.hear(session);
  }

  /** To be called before anybody clicks or types in the page. */
  endLoading(): void {
    this.#untouched.end();
    this.#own.endRest();
  }

  /** The document that the page shows. */
  get pageLoaderId(): string {
    return this.#untouched.pageLoaderId;
  }

  isPage(frameId: string | undefined): boolean {
    return this.#untouched.isPage(frameId);
  }

  get includePage(): boolean {
    return this.#untouched.includePage;
  }

  include(paused: JudgedRequest, { address, originsBefore, begun, redirectedFrom: from, isByItself, holdsLoading, leadsElsewhere }: RequestSource): boolean {
    const { request, resourceType, frameId, isBySiteWorker = false } = paused;
    const { method, url } = request;
    const isDocument = resourceType === "Document";
    const sources = [address, ...(begun ? [begun.documentURL] : originsBefore)];
    // Where others have named the address, they may also have named where its site leads from there: "/login?next=/orders/12/cancel".
    if (from !== undefined && publicSite(from) === publicSite(url)) return !isDocument || !(holdsLoading || (leadsElsewhere && this.#untouched.isPage(frameId)));
    if (reachesHome(url, address)) return false;
    const sent = { ...request, body: bodyOf(request) };
    if (method === "POST" && publicSite(address) === publicSite(url) && isGraphQuery(sent)) return true;
    const isOnOpening = this.comeOfUntouched(begun, isBySiteWorker);
    if (this.#files.include(paused, sources) || this.#own.hasLike(sent, begun?.chain, isByItself ? "clock" : isOnOpening ? "opening" : "press")) return true;
    if (!isDocument) return isOnOpening && !(holdsLoading && mayTell(method));
    if (!this.#untouched.isPage(frameId)) return this.#untouched.includePage && !(holdsLoading && mayTell(method));
    // A page that leaves by itself is as good as a redirect: within its site, it may. With a form, it would do more than that.
    return this.#untouched.includePage && method === "GET" && publicSite(address) === publicSite(url) && !leadsElsewhere;
  }

  /** Of what a page sends while it is left, the browser tells nothing more, and the next one may stand in its place by now. */
  comeOfUntouched(begun: Pick<BegunRequest, "loaderId"> | undefined, isBySiteWorker = false): boolean {
    return begun ? this.#untouched.includes(begun.loaderId) : isBySiteWorker && this.#untouched.includePage;
  }

  /** Whether a message of a socket is like one that the page has sent by itself. */
  includeMessage(message: SentMessage, holdsLoading: boolean): boolean {
    const isFree = this.#own.hasLike(message) || (this.#untouched.includePage && !holdsLoading);
    this.#own.noteMessage(message, isFree);
    return isFree || this.#own.hasLike(message);
  }

  /**
   * Whether a script asks for a picture where none was known to be: "/order?buy=1". It gets nothing to read by that, and may only want its site to hear of it.
   * `sources`: the pages that it may be for.
   */
  includeOddPicture(paused: PausedRequest, begun: BegunRequest | undefined, sources: readonly string[]): boolean {
    const isPicture = paused.request.method === "GET" && paused.resourceType === "Image" && begun?.isByScript === true;
    return isPicture && !this.#files.include(paused, sources) && !this.haveSentLike(paused.request, begun.chain);
  }

  /** Whether the page has fetched a file, or one beside it, before anybody did anything there. */
  areFilesFrom(url: string): boolean {
    return this.#files.haveComeFrom(url);
  }

  /** Whether the addresses of such files have named this part. */
  haveFilesNamed(part: string): boolean {
    return this.#files.haveNamed(part);
  }

  /** Whether a page has sent the same by itself. */
  haveSentLike(request: Protocol.Network.Request, chain: CallChain | undefined): boolean {
    return this.#own.hasLike({ ...request, body: bodyOf(request) }, chain);
  }

  /** To be called for what has left though nobody did anything that it could come of. */
  noteOwn(request: Protocol.Network.Request, chain: CallChain | undefined): void {
    this.#own.noteOwn({ ...request, body: bodyOf(request) }, chain);
  }

  /** For a beacon that can only count. */
  includeCounter(paused: PausedRequest): boolean {
    return this.#own.hasCounter(paused.request);
  }

  /** To be called for each document that the page turns to: what it sends by itself is free, too. */
  follow({ networkId }: PausedRequest): void {
    if (networkId) this.#untouched.add(networkId);
  }
}

function mayTell(method: string): boolean {
  return method !== "GET" && method !== "HEAD";
}

/** What nobody has asked to see yet. Scripts can't set this header. */
export function isPrefetch({ method, headers }: Protocol.Network.Request): boolean {
  return method === "GET" && Object.keys(headers).some((header) => header.toLowerCase() === "sec-purpose");
}
