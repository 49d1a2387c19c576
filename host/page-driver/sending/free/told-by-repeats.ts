import type { Protocol } from "devtools-protocol";
import { setNewest } from "#common/keep-newest.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import type { PausedRequest } from "../../../browser/request-gate.ts";
import { unreadable } from "../../../browser/text-in-bytes.ts";
import { chainOf } from "../causes/call-chain.ts";
import { isByOwnTimer } from "../causes/followed-calls.ts";
import { textsOf } from "../leaves-of.ts";
import { bodyOf } from "../request-body.ts";
import { placeOf, tellsTime } from "../request-likeness.ts";

/** What one timer of a page sends, or else all that somebody has begun there. */
interface Series {
  lastPlace: string;
  /** By place, where the next one went. */
  readonly next: Map<string, string>;
  /** By place, what was said there last. */
  readonly said: Map<string, readonly string[]>;
}

type Said = Pick<Protocol.Network.Request, "method" | "url" | "postData" | "postDataEntries" | "hasPostData">;

interface Sending {
  series: Series;
  placeBefore: string;
  place: string;
  said: readonly string[];
}

/** What is said through sockets, and by the addresses of files, others judge. */
const otherTypes = new Set<string>(["Image", "Font", "Media", "Stylesheet", "Script", "Other", "WebSocket"]);
const [mostSendings, mostKnown] = [500, 5000];
/** Each can tell a digit, or one of a few names. But a page that shows another part of itself makes some, too. */
const mostChoices = 3;

/**
 * What a page asks for all the time tells nothing as long as it comes as it always did. By other words and numbers in it, or by the order of several such
 * requests, it could spell out what was typed and never sent.
 */
export class ToldByRepeats {
  readonly #series = new Map<string, Series>();
  readonly #sending = new Map<string, Sending>();
  /** Whatever the page has said so far. */
  readonly #known = new Set<string>();
  #choices = 0;

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    session.on("Network.requestWillBeSent", ({ requestId, request, type = "Other", initiator, redirectResponse }) => {
      if (redirectResponse || otherTypes.has(type)) return;
      const chain = chainOf(initiator.stack);
      const timer = chain && isByOwnTimer(chain) ? chain.root : "";
      setNewest(this.#sending, requestId, this.#begin(request, timer), mostSendings);
    });
    // What was held, and never left, says nothing about the next one.
    session.on("Network.responseReceived", ({ requestId }) => {
      const sending = this.#sending.get(requestId);
      if (sending && this.#sending.delete(requestId)) this.#noteSent(sending);
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.#series.clear();
      this.#known.clear();
      this.#choices = 0;
    });
  }

  /** `isGiven`: whether a server has told the page such a word or number. */
  async mayTell({ request, networkId = "", redirectedRequestId }: { request: Said } & Pick<PausedRequest, "networkId" | "redirectedRequestId">, isGiven: (value: string) => Promise<boolean>): Promise<boolean> {
    if (redirectedRequestId) return false;
    const sending = this.#sending.get(networkId) ?? this.#beginUnheard(request);
    const { series, placeBefore, place, said } = sending;
    const before = series.said.get(place) ?? [];
    const news = said.filter((value, index) => !goesOn(value, before[index]));
    if (news.length > 0 || said.length !== before.length || series.next.get(placeBefore) !== place) {
      for (const value of news) if (!this.#known.has(value) && !(await isGiven(value))) return true;
      if (this.#choices >= mostChoices) return true;
      this.#choices++;
    }
    this.#sending.delete(networkId);
    this.#noteSent(sending);
    return false;
  }

  /** To be called for a message that nobody holds. */
  noteMessage(message: Said): void {
    this.#noteSent(this.#beginUnheard(message));
  }

  /** No page hears of what its shared workers send, and a message of a socket is no request. */
  #beginUnheard(said: Said): Sending {
    return this.#begin(said, URL.parse(said.url)?.origin ?? "");
  }

  #begin(request: Said, name: string): Sending {
    const series = this.#series.get(name) ?? { lastPlace: "", next: new Map(), said: new Map() };
    const sending = { series, placeBefore: series.lastPlace, place: placeOf(request), said: saidBy(request) };
    series.lastPlace = sending.place;
    this.#series.set(name, series);
    return sending;
  }

  #noteSent({ series, placeBefore, place, said }: Sending): void {
    series.next.set(placeBefore, place);
    series.said.set(place, said);
    for (const value of said) if (value !== unreadable && this.#known.size < mostKnown) this.#known.add(value);
  }
}

/** It says the same, or counts on. */
function goesOn(value: string, before: string | undefined): boolean {
  return (value === before && value !== unreadable) || (/^\d+$/.test(value) && Number(value) === Number(before) + 1);
}

/** Without times, which only say when it is sent. */
function saidBy(request: Said): string[] {
  const { pathname = "", searchParams = [] } = URL.parse(request.url) ?? {};
  const sentAt = Date.now();
  return textsOf([pathname.split("/"), [...searchParams], bodyOf(request)]).map((value) => (tellsTime(value, sentAt) ? "now" : value));
}
