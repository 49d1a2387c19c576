import type { Protocol } from "devtools-protocol";
import type { PausedRequest } from "../../browser/request-gate.ts";
import type { BegunRequest } from "./request-news.ts";
import { tellingHeaders } from "./telling-headers.ts";

/** What a page's scripts say beside the address and the content of a request. */
export class ToldByHeaders {
  /** What they have set while it loaded, such as the version of an app: that says nothing of a press. */
  readonly #usual = new Set<string>();

  noteUsual(headers: Protocol.Network.Headers): void {
    for (const header of tellingHeaders(headers).split("\n")) this.#usual.add(header);
  }

  /** To be called when the page is another one. */
  forget(): void {
    this.#usual.clear();
  }

  /** One a line. */
  read(paused: PausedRequest, begun: BegunRequest | undefined): string {
    const referrer = madeUpReferrer(paused, begun);
    const telling = tellingHeaders(paused.request.headers).split("\n").filter((header) => !this.#usual.has(header));
    return [...telling, referrer && `referer: ${referrer}`].filter(Boolean).join("\n");
  }
}

/** A script may say that it asks from another page of its site: that can tell anything. */
export function madeUpReferrer({ request: { headers }, resourceType }: PausedRequest, begun: BegunRequest | undefined): string {
  const referrer = referrerIn(headers);
  if (!referrer || !begun?.isByScript || (resourceType !== "XHR" && resourceType !== "Fetch")) return "";
  const { origin = "" } = URL.parse(begun.documentURL) ?? {};
  return [begun.documentURL.replace(/#.*/, ""), `${origin}/`].includes(referrer) ? "" : referrer;
}

export function referrerIn(headers: Protocol.Network.Headers): string {
  return String(Object.entries(headers).find(([name]) => name.toLowerCase() === "referer")?.[1] ?? "");
}
