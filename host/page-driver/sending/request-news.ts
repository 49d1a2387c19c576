import type { Protocol } from "devtools-protocol";
import { keepNewest, setNewest } from "#common/keep-newest.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { PausedRequest } from "../../browser/request-gate.ts";
import { soon } from "../../browser/soon.ts";
import { chainOf, type CallChain } from "./causes/call-chain.ts";

export interface BegunRequest {
  session: DevToolsSession;
  request: Protocol.Network.Request;
  resourceType: Protocol.Network.ResourceType;
  loaderId: string;
  documentURL: string;
  isByScript: boolean;
  /** The page itself names it, and no script. */
  isByParser: boolean;
  chain: CallChain | undefined;
}

/** "newWindow" may be a link or a form. */
export type NavigationReason = Protocol.Page.ClientNavigationReason | "newWindow";

const mostBegun = 500;
const mostNavigations = 50;

/** What the browser tells of a request beside stopping it: it may do so a little later. */
export class RequestNews {
  readonly #begun = new Map<string, BegunRequest>();
  readonly #reasons = new Map<string, NavigationReason>();
  /** Documents that come because somebody goes back or forward, by the number of their request. The browser tells so before it asks for them. */
  readonly #fromHistory = new Set<string>();
  /** Those of which the browser has told nothing: what a page sends just before an empty one takes its place. */
  readonly #untold = new Set<string>();
  /** Those that the browser has asked a server about. */
  readonly #askedAbout = new Set<string>();

  /** To be called for the page, its frames and its workers, whose requests don't name the document that owns them. */
  hear(session: DevToolsSession, ownerLoaderId: string): void {
    session.on("Network.requestWillBeSent", ({ requestId, loaderId, documentURL, initiator, request, type: resourceType = "Other" }) => {
      const { type, stack } = initiator;
      const begun = { session, request, resourceType, loaderId: loaderId || ownerLoaderId, documentURL, isByScript: type === "script", isByParser: type === "parser", chain: chainOf(stack) };
      setNewest(this.#begun, requestId, begun, mostBegun);
    });
    session.on("Page.frameRequestedNavigation", ({ url, reason }) => setNewest(this.#reasons, nameOf(url), reason, mostNavigations));
    session.on("Page.frameStartedNavigating", ({ loaderId, navigationType }) => {
      if (navigationType === "historyDifferentDocument") this.#fromHistory.add(loaderId);
      keepNewest(this.#fromHistory, mostNavigations);
    });
    session.on("Page.windowOpen", ({ url }) => setNewest(this.#reasons, nameOf(url), "newWindow", mostNavigations));
  }

  /** So that one from before an input doesn't speak for what comes of it. */
  forgetNavigations(): void {
    this.#reasons.clear();
  }

  isFromHistory({ networkId = "" }: PausedRequest): boolean {
    return this.#fromHistory.has(networkId);
  }

  /** Comes for nearly each request that has such a number. */
  async begunWith({ networkId }: PausedRequest): Promise<BegunRequest | undefined> {
    if (!networkId || this.#untold.has(networkId)) return undefined;
    const begun = await soon(() => this.#begun.get(networkId), 2000);
    if (!begun) this.#untold.add(networkId);
    keepNewest(this.#untold, mostBegun);
    return begun;
  }

  /**
   * Before a page sends certain requests to another site, the browser asks there whether it may, at the same address. Gives back the request that is
   * meant, as it will come. Only its method is known of what a worker sends that several pages share.
   */
  async meantBy(paused: PausedRequest): Promise<PausedRequest> {
    const method = preflightMethod(paused.request);
    if (!method) return paused;
    const isMeant = ([id, { request }]: [string, BegunRequest]) => request.url === paused.request.url && request.method === method && !this.#askedAbout.has(`${id} ${request.url}`);
    const meant = await soon(() => [...this.#begun].find(isMeant), 500);
    if (!meant) return { ...paused, request: { ...paused.request, method } };
    const [networkId, { session, request, resourceType }] = meant;
    this.#askedAbout.add(`${networkId} ${request.url}`);
    keepNewest(this.#askedAbout, mostBegun);
    const isUntold = request.hasPostData && request.postData === undefined;
    const told = isUntold ? await session.send("Network.getRequestPostData", { requestId: networkId }).catch(() => undefined) : undefined;
    return { ...paused, networkId, request: { ...request, ...told }, resourceType };
  }

  /** Never comes where the browser itself goes on, as with its history. `others`: windows that could have sent the page there. */
  async reasonFor(url: string, others: readonly RequestNews[]): Promise<NavigationReason | undefined> {
    const name = nameOf(url);
    const findReason = () => [this, ...others].map((news) => news.#reasons.get(name)).find((reason) => reason !== undefined);
    return soon(findReason, 150);
  }
}

/** The browser may have changed to https meanwhile, and never sends what follows a "#". */
export function nameOf(url: string): string {
  return url.replace(/^https?:|#.*$/g, "");
}

/** Of the request that the browser asks about. Scripts can't set this header. */
function preflightMethod({ method, headers }: Protocol.Network.Request): string | undefined {
  return method === "OPTIONS" ? Object.entries(headers).find(([name]) => name.toLowerCase() === "access-control-request-method")?.[1] : undefined;
}
