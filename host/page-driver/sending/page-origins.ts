import { keepNewest } from "#common/keep-newest.ts";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";

const mostOpened = 5000;
/** Hosts whose pages somebody has opened. Others only answer programs. */
const opened = new Set<string>();

/** Where a page and its frames come from. */
export class PageOrigins {
  #shown = new Set<string>();
  /** Those of the page before, which may still send something. */
  #left: ReadonlySet<string> = new Set();

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) {
        [this.#left, this.#shown] = [this.#shown, new Set()];
        opened.add(hostOf(frame.url));
        keepNewest(opened, mostOpened);
      }
      this.#shown.add(frame.securityOrigin);
    });
    session.on("Network.requestWillBeSent", ({ type, request }) => {
      if (type === "Document") this.#shown.add(URL.parse(request.url)?.origin ?? "");
    });
  }

  get shown(): readonly string[] {
    return [...this.#shown];
  }

  get left(): ReadonlySet<string> {
    return this.#left;
  }

  include(origin: string): boolean {
    return this.#shown.has(origin);
  }

  areOfSite(site: string): boolean {
    return this.shown.some((origin) => publicSite(origin) === site);
  }
}

export function wereOpened(host: string): boolean {
  return opened.has(host);
}

/** Most sites are the same with and without "www." */
export function hostOf(address: string): string {
  return URL.parse(address)?.host.replace(/^www\./, "") ?? "";
}
