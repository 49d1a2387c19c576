import type { Protocol } from "devtools-protocol";
import { setNewest } from "#common/keep-newest.ts";
import type { KnownAnswer, PausedRequest } from "../../../browser/request-gate.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { hasFileName } from "./fetched-files.ts";

interface GotFile {
  session: DevToolsSession;
  requestId: string;
  status: number;
  headers: Protocol.Network.Headers;
}

const mostFiles = 2000;
const fileTypes = new Set<string>(["Image", "Script", "Stylesheet", "Font"]);
/** They speak of how the answer came, and not of the file. */
const ofTransport = /^(?:content-(?:encoding|length)|transfer-encoding|set-cookie)$/i;

/** Files that a page has got already. By the order in which it asks for them once more, it could spell out what was typed meanwhile. */
export class FilesAgain {
  readonly #got = new Map<string, GotFile>();
  /** The one that may be another picture each time, as that of a camera. */
  #changing = "";

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    session.on("Network.responseReceived", ({ requestId, type, response: { url, status, headers } }) => {
      if (fileTypes.has(type) || hasFileName(url)) setNewest(this.#got, url, { session, requestId, status, headers }, mostFiles);
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#got.clear();
    });
  }

  /** Whether its site would hear of a choice among several files, where the page can't have this one as it was. */
  async tell(paused: PausedRequest): Promise<boolean> {
    const { url } = paused.request;
    if (!this.#got.has(url) || headerOf(paused.request.headers, "range") || (await this.answer(paused))) return false;
    this.#changing ||= url;
    return this.#changing !== url;
  }

  /** What its server has said before, where that still holds. */
  async answer({ request }: PausedRequest): Promise<KnownAnswer | undefined> {
    const got = this.#got.get(request.url);
    if (!got || request.method !== "GET" || !staysSame(got) || !mayRead(request, got)) return undefined;
    const body = await got.session.send("Network.getResponseBody", { requestId: got.requestId }).catch(() => undefined);
    if (!body) return undefined;
    const headers = Object.entries(got.headers).filter(([name]) => !ofTransport.test(name)).map(([name, value]) => ({ name, value: String(value) }));
    return { status: got.status, headers, body: body.base64Encoded ? body.body : Buffer.from(body.body).toString("base64") };
  }
}

function staysSame({ status, headers }: GotFile): boolean {
  const rule = headerOf(headers, "cache-control");
  return status === 200 && !/no-store/i.test(rule) && (/max-age=[1-9]/i.test(rule) || headerOf(headers, "last-modified") !== "");
}

/** A script of another site may read it only with a word of its server. */
function mayRead({ headers }: PausedRequest["request"], got: GotFile): boolean {
  return !headerOf(headers, "origin") || headerOf(got.headers, "access-control-allow-origin") !== "";
}

function headerOf(headers: Protocol.Network.Headers, wanted: string): string {
  return String(Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1] ?? "");
}
