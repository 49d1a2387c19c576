import type { Protocol } from "devtools-protocol";
import { keepNewest, setNewest } from "#common/keep-newest.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { AnsweredRequests } from "../answered-requests.ts";
import { chainOf, type CallChain } from "../causes/call-chain.ts";
import { isByOwnTimer, noteTimers, shortestBeatMs } from "../causes/followed-calls.ts";
import { differencesOf, partsOf, placeOf, type RequestParts, type SentRequest } from "../request-likeness.ts";
import type { UntouchedDocuments } from "./untouched-documents.ts";

/** One of several requests that say the same. */
interface OwnRequest {
  parts: RequestParts;
  sender: string;
  /** Fields that the page has changed by itself, while nobody did anything in between. */
  changing: ReadonlySet<string>;
  /** When it was sent last. */
  rest: number;
  /** The page sends it more than once while nobody does anything, or never hears what comes of it: it isn't the way on to a next step. */
  leadsNowhere: boolean;
}

/** The page sends it for somebody who is at work there, as it opens, or by its own clock. */
type Beginning = "press" | "opening" | "clock";

/** How it has come about. */
interface Origin {
  chain: CallChain | undefined;
  rest: number;
  isBeacon: boolean;
  /** Nobody has done anything that it could come of. */
  isOwn: boolean;
}

const mostOthers = 200;
/** Some pages send something new all the time. */
const mostPlaces = 5000;
const mostAtOnePlace = 50;

/** What pages have sent by themselves. The next page of the site may be pressed before it has sent the same. */
const sentByPlace = new Map<string, OwnRequest[]>();
/** Where their beacons went. */
const counters = new Set<string>();
let lastRest = 0;

/** What a page sends before anybody does anything in it, and by its own clock later on. */
export class OwnRequests {
  readonly #untouched: UntouchedDocuments;
  readonly #answered = new AnsweredRequests<Origin>((sent, origin) => this.#note(sent, origin));
  /** What nobody knows to be the page's own, unless it comes again. */
  #others: readonly OwnRequest[] = [];
  /** Each time in which nobody does anything in the page has its own number. */
  #rest = ++lastRest;

  constructor(untouched: UntouchedDocuments) {
    this.#untouched = untouched;
  }

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    // Requests of workers don't name it.
    const ownerLoaderId = this.#untouched.pageLoaderId;
    this.#answered.hear(session, ({ request, type, loaderId, frameId, initiator }) => {
      const chain = chainOf(initiator.stack);
      const isOfUntouched = this.#untouched.includes(loaderId || ownerLoaderId);
      const isLeaving = type === "Document" && (request.method !== "GET" || this.#untouched.isPage(frameId));
      if (isLeaving) return null;
      if (isOfUntouched) noteTimers(chain?.timed ?? []);
      if (isOfUntouched && type === "Ping") counters.add(placeOf(request));
      const isOwn = isOfUntouched || isByOwnTimer(chain);
      return { chain, rest: this.#rest, isBeacon: type === "Ping", isOwn };
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.endRest();
    });
  }

  /** To be called before anybody does anything in the page. */
  endRest(): void {
    this.#rest = ++lastRest;
  }

  /**
   * Whether the page has sent the same by itself. What it asks for may have other numbers. What it tells may differ only as it did before, and only
   * where the same code sends it: "400" in place of "1" can be another sum. And the "next" with which a shop's page has got its first step may order
   * when somebody presses it after the last one.
   */
  hasLike(request: SentRequest, chain?: CallChain, begunBy: Beginning = "press"): boolean {
    const parts = partsOf(request);
    const isAsking = request.method === "GET" || request.method === "HEAD";
    return (sentByPlace.get(parts.place) ?? []).some(({ parts: before, sender, changing, leadsNowhere }) => {
      if (!isAsking && begunBy === "press" && !leadsNowhere) return false;
      const differences = differencesOf(parts, before, begunBy === "clock" || isAsking);
      return differences?.every((field) => isAsking || (sender === (chain?.sender ?? "") && changing.has(field))) ?? false;
    });
  }

  /** Whether a beacon went to the same place, with whatever it had to tell. */
  hasCounter(request: Protocol.Network.Request): boolean {
    return counters.has(placeOf(request));
  }

  noteOwn(request: SentRequest, chain: CallChain | undefined): void {
    this.#note(request, { chain, rest: this.#rest, isBeacon: false, isOwn: true });
  }

  /** For a message of a socket: of those, nobody knows what has led to them. */
  noteMessage(message: SentRequest, isOwn: boolean): void {
    this.#note(message, { chain: undefined, rest: this.#rest, isBeacon: false, isOwn });
  }

  #note(request: SentRequest, { chain, rest, isBeacon, isOwn }: Origin): void {
    const sent: OwnRequest = { parts: partsOf(request), sender: chain?.sender ?? "", rest, leadsNowhere: isBeacon, changing: new Set() };
    if (isOwn) return keepOwn(sent);
    const before = this.#others.find((other) => other.rest === rest && isSameAgain(sent, other) && sent.parts.sentAt - other.parts.sentAt > shortestBeatMs);
    if (!before) return void (this.#others = [...this.#others, sent].slice(-mostOthers));
    if (chain?.isCalledByBrowser) noteTimers([chain.root]);
    keepOwn(before);
    keepOwn(sent);
  }
}

function isSameAgain(now: OwnRequest, before: OwnRequest): boolean {
  return now.parts.place === before.parts.place && now.sender === before.sender && differencesOf(now.parts, before.parts, true) !== null;
}

function keepOwn(sent: OwnRequest): void {
  const { place } = sent.parts;
  const changing = new Set(sent.changing);
  let { leadsNowhere } = sent;
  const others = (sentByPlace.get(place) ?? []).filter((own) => {
    const differences = own.sender === sent.sender ? differencesOf(sent.parts, own.parts, true) : null;
    const isSame = differences !== null && (own.rest === sent.rest || differences.every((field) => own.changing.has(field)));
    if (!isSame) return true;
    for (const field of [...own.changing, ...differences]) changing.add(field);
    leadsNowhere ||= own.leadsNowhere || own.rest === sent.rest;
    return false;
  });
  setNewest(sentByPlace, place, [...others, { ...sent, changing, leadsNowhere }].slice(-mostAtOnePlace), mostPlaces);
  keepNewest(counters, mostPlaces);
}
