import type { Protocol } from "devtools-protocol";
import { setNewest } from "#common/keep-newest.ts";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { AnsweredRequests } from "../answered-requests.ts";
import type { PageOpenings } from "../page-openings.ts";
import { bodyOf } from "../request-body.ts";
import { partsOf, tellsTime, type SentRequest } from "../request-likeness.ts";
import type { BegunRequest } from "../request-news.ts";
import type { FreeRequests } from "./free-requests.ts";
import { isAsking } from "./told-on-opening.ts";

const [mostKnown, mostPages] = [2000, 2];

/** By what was told, the pages that have told it as they opened for nobody but the owner. */
const pagesByTold = new Map<string, readonly string[]>();

/**
 * Many an application tells its site the same whichever of its pages opens: that somebody is still signed in, and what he looks at. Where another page has
 * told the very same, it can't be what this one's address was to bring about, nor what a press has left to it.
 */
export class UsualOnOpening {
  readonly #free: FreeRequests;
  readonly #openings: PageOpenings;
  readonly #answered = new AnsweredRequests<string>((sent, page) => noteTold(sent, page));

  constructor(free: FreeRequests, openings: PageOpenings) {
    this.#free = free;
    this.#openings = openings;
  }

  /** To be called for the page, its frames and its workers. `isPressed` tells whether the page may be open because of a step. */
  hear(session: DevToolsSession, isPressed: () => boolean): void {
    this.#answered.hear(session, ({ request, loaderId, documentURL, type }) => {
      const isTold = documentURL !== "" && type !== "Document" && !isAsking(request.method) && this.#free.comeOfUntouched({ loaderId });
      return isTold && (this.#openings.isOwners || !isPressed()) ? documentURL : null;
    });
  }

  include(request: Protocol.Network.Request, begun: BegunRequest | undefined): boolean {
    if (!begun || isAsking(request.method) || begun.resourceType === "Document" || !this.#free.comeOfUntouched(begun)) return false;
    const page = begun.documentURL;
    const pages = pagesByTold.get(nameOf({ ...request, body: bodyOf(request) }, page)) ?? [];
    return publicSite(request.url) === publicSite(page) && pages.some((other) => pathOf(other) !== pathOf(page));
  }
}

function noteTold(sent: SentRequest, page: string): void {
  const name = nameOf(sent, page);
  const others = (pagesByTold.get(name) ?? []).filter((other) => pathOf(other) !== pathOf(page));
  setNewest(pagesByTold, name, [...others, page].slice(-mostPages), mostKnown);
}

/** Equal for what says the same, but for the time and the page's own address. */
function nameOf(sent: SentRequest, page: string): string {
  const { place, fields, sentAt } = partsOf(sent);
  const { pathname = "" } = URL.parse(page) ?? {};
  const isOwnAddress = (value: unknown) => typeof value === "string" && value.startsWith("/") && pathname.endsWith(value);
  return `${place} ${JSON.stringify(fields, (_, value: unknown) => (tellsTime(value, sentAt) ? "now" : isOwnAddress(value) ? "here" : value))}`;
}

function pathOf(page: string): string {
  const { origin = "", pathname = "", search = "" } = URL.parse(page) ?? {};
  return origin + pathname + search;
}
