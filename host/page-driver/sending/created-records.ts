import { keepNewest } from "#common/keep-newest.ts";
import { isRecord } from "#common/is-record.ts";
import { decoded } from "#common/text/decoded.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { parseJson } from "#common/text/parse-json.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { PausedRequest } from "../../browser/request-gate.ts";
import { bodyOf } from "./request-body.ts";
import { placeOf, type SentRequest } from "./request-likeness.ts";

interface Written {
  session: DevToolsSession;
  networkId: string;
  request: SentRequest;
}

const patienceMs = 500;
const mostFailed = 500;
const mostAsked = 100;
/** More are a list of what was there before. */
const mostIds = 3;

/** What a press has created so far: its name stands in the answer to what was sent, and stood in nothing before. */
export class CreatedRecords {
  #written: readonly Written[] = [];
  /** What waits for an answer, and what has got one. */
  #asked: readonly { networkId: string; place: string }[] = [];
  /** By their numbers, what sites have turned down or never got: a page may give up before somebody lets it go. */
  readonly #failed = new Set<string>();

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    const noteFailed = (requestId: string) => {
      this.#failed.add(requestId);
      keepNewest(this.#failed, mostFailed);
    };
    session.on("Network.responseReceived", ({ requestId, response: { status } }) => status >= 400 && noteFailed(requestId));
    session.on("Network.loadingFailed", ({ requestId }) => noteFailed(requestId));
  }

  /** To be called for what is let go. */
  note({ networkId, request }: PausedRequest, session: DevToolsSession | undefined): void {
    if (session && networkId && request.method === "POST") this.#written = [...this.#written, { session, networkId, request: { ...request, body: bodyOf(request) } }];
  }

  /** To be called before the next press. */
  forget(): void {
    [this.#written, this.#asked] = [[], []];
  }

  /**
   * To be called for what somebody is to judge. Answers whether the site has taken the last one that was sent to the same place, or may still do so: a
   * double click pays twice, and a page that has given up tries again.
   */
  followsAnother({ networkId = "", request }: PausedRequest): boolean {
    const place = placeOf(request);
    const last = this.#asked.findLast((asked) => asked.place === place);
    this.#asked = [...this.#asked, { networkId, place }].slice(-mostAsked);
    return last !== undefined && request.method === "POST" && !this.#failed.has(last.networkId);
  }

  /** Those that a request speaks of. `page`: what is open names no new record. */
  async namedIn(request: SentRequest, page: string): Promise<string[]> {
    const answers = await Promise.all(this.#written.map(readAnswer));
    const created = answers.flatMap((answer, index) => {
      const known = [page, ...this.#written.slice(0, index + 1).map((written) => textOf(written.request))].join(" ");
      return newIdsIn(answer).filter((id) => !holds(known, id));
    });
    return [...new Set(created)].filter((id) => holds(textOf(request), id));
  }
}

/** The page may not have got it yet. */
async function readAnswer({ session, networkId }: Written): Promise<string> {
  const answer = session.send("Network.getResponseBody", { requestId: networkId }).then(({ body, base64Encoded }) => (base64Encoded ? "" : body), () => "");
  return Promise.race([answer, new Promise<string>((resolve) => setTimeout(resolve, patienceMs, "").unref())]);
}

/** The outermost ones: those further in may be of others, such as whoever has created it. */
export function newIdsIn(answer: string): string[] {
  let level: unknown[] = [parseJson(answer)];
  while (level.length > 0) {
    const entries = level.filter(isRecord).flatMap((part) => Object.entries(part));
    const ids = entries.flatMap(([name, value]) => (/^(?:_?id|uuid)$/i.test(name) && (typeof value === "string" || typeof value === "number") ? [String(value)] : []));
    if (ids.length > 0) return ids.length <= mostIds ? ids : [];
    level = [...entries.map(([, value]) => value), ...level.filter(Array.isArray).flat()];
  }
  return [];
}

function textOf({ url, body }: SentRequest): string {
  const { pathname = "", search = "" } = URL.parse(url) ?? {};
  return decoded(`${pathname}${search} ${body}`);
}

/** "17" isn't in "170". */
function holds(text: string, id: string): boolean {
  return new RegExp(`(?<![\\w-])${escapePattern(id)}(?![\\w-])`).test(text);
}
