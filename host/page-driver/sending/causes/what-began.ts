import { publicSite } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { PausedRequest } from "../../../browser/request-gate.ts";
import type { PageParts } from "../page-parts.ts";
import type { BegunRequest, NavigationReason } from "../request-news.ts";

/** What has begun a request, as the browser saw it. */
export class WhatBegan {
  readonly #parts: PageParts;
  #opener: WhatBegan | undefined;
  /** Windows that the page has opened: they can send it elsewhere. */
  readonly #opened = new Set<WhatBegan>();

  constructor(parts: PageParts) {
    this.#parts = parts;
  }

  /** For a window that another page has opened. */
  follow(opener: WhatBegan): void {
    this.#opener = opener;
    opener.#opened.add(this);
  }

  navigation({ request: { url } }: PausedRequest): Promise<NavigationReason | undefined> {
    const others = [...this.#opened, ...(this.#opener ? [this.#opener] : [])];
    return this.#parts.news.reasonFor(url, others.map((page) => page.#parts.news));
  }

  request(paused: PausedRequest, begun: BegunRequest | undefined): Promise<HeldRequest["cause"]> {
    return paused.resourceType === "Document" ? this.#document(paused, begun) : this.#other(paused, begun);
  }

  async #document(paused: PausedRequest, begun: BegunRequest | undefined): Promise<HeldRequest["cause"]> {
    if (paused.request.method === "GET" && (paused.redirectedRequestId || this.#parts.free.includePage)) return "redirect";
    // Scripts can press links, too.
    if (begun?.isByScript !== false) return "script";
    const { method, url } = paused.request;
    const reason = await this.navigation(paused);
    if (reason === "anchorClick") return "link";
    if (reason === "newWindow") return method === "GET" && this.#opener && (await this.#opener.#parts.page.hasLink(url)) ? "link" : "form";
    return reason?.startsWith("formSubmission") ? "form" : "script";
  }

  /** Where it doesn't learn whose it is, a beacon can only count. */
  async #other({ request: { url }, resourceType }: PausedRequest, begun: BegunRequest | undefined): Promise<HeldRequest["cause"]> {
    const { addressOf, origins, cookies } = this.#parts;
    // Of a page that is left, the browser may not tell any more which it is.
    const isOwn = [addressOf(), begun?.documentURL ?? "", ...origins.shown, ...(begun ? [] : origins.left)].map(publicSite).includes(publicSite(url));
    if (resourceType !== "Ping" || isOwn) return "script";
    return (await cookies.goToOthers(url)) === false ? "counter" : "script";
  }
}
