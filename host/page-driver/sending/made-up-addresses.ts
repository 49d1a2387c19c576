import { setNewest } from "#common/keep-newest.ts";
import type { PausedRequest } from "../../browser/request-gate.ts";
import { referrerIn } from "./told-by-headers.ts";

const mostKept = 500;

/** Addresses that a page's scripts have given it, and nobody has asked a server for: they can hold what was typed there. */
export class MadeUpAddresses {
  /** Those of pages and frames that were asked for, each with the first request for it. */
  readonly #asked = new Map<string, string>();

  /** To be called for each document that is asked for. */
  noteAsked(url: string, requestId: string): void {
    const address = withoutPlace(url);
    setNewest(this.#asked, address, this.#asked.get(address) ?? requestId, mostKept);
  }

  /** Whether a request asks for the page of such an address: going back leads there as well. */
  areAskedFor({ networkId, request: { url } }: PausedRequest): boolean {
    const first = this.#asked.get(withoutPlace(url));
    return first === undefined || first === networkId;
  }

  /** Whether it says that it comes from there. */
  areNamedBy({ request: { headers } }: PausedRequest): boolean {
    const referrer = referrerIn(headers);
    return referrer !== "" && !this.#asked.has(referrer);
  }
}

function withoutPlace(url: string): string {
  return url.replace(/#.*/, "");
}
