import { setNewest } from "#common/keep-newest.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { PausedRequest } from "../../browser/request-gate.ts";
import { referrerIn } from "./told-by-headers.ts";

const mostKept = 500;

/**
 * Addresses that a page's scripts have given it, and that have never reached a server: they can hold what was typed there. One that was asked for and held
 * back stays among them, or the next way back would be free.
 */
export class MadeUpAddresses {
  /** Those of pages and frames that a server has answered to. */
  readonly #answered = new Map<string, true>();

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    session.on("Network.responseReceived", ({ type, response }) => {
      if (type === "Document") setNewest(this.#answered, withoutPlace(response.url), true, mostKept);
    });
  }

  include(url: string): boolean {
    return !this.#answered.has(withoutPlace(url));
  }

  /** Whether a request says that it comes from there. */
  areNamedBy({ request: { headers } }: PausedRequest): boolean {
    const referrer = referrerIn(headers);
    return referrer !== "" && this.include(referrer);
  }
}

function withoutPlace(url: string): string {
  return url.replace(/#.*/, "");
}
