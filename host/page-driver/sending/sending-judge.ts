import { gateOfClosing } from "../../browser/socket-closings.ts";
import type { MessageGate, SentMessage, SocketGate } from "../../browser/socket-gate.ts";
import type { SentByCall } from "./calls/page-calls.ts";
import { isPrefetch, type JudgedRequest } from "./free/free-requests.ts";
import type { PageRequests } from "./page-requests.ts";
import type { Press } from "./press.ts";
import { reachesHome } from "./reaches-home.ts";
import { refusedDeeds } from "./refused-deeds.ts";
import { bodyOf } from "./request-body.ts";
import type { SentRequest } from "./request-likeness.ts";
import { SentInOrder } from "./sent-in-order.ts";
import { cookieOf, describeKept, isCode, setAside, type Kept } from "./set-aside.ts";
import { TypedTexts } from "./typed-texts.ts";

/** Some scripts set theirs anew at once. */
const mostCookieTries = 5;

/** Decides about what a page wants to send: by facts, or else by the verdict on the press that it comes of. */
export class SendingJudge {
  readonly #press: Press;
  /** Of the page that is pressed. */
  readonly #pressed: PageRequests;
  readonly #typed = new TypedTexts();
  readonly #order = new SentInOrder();
  /** The sites that know the owner. */
  #accounts: ReadonlySet<string> = new Set();
  /** What may leave as soon as the browser knows that its server takes it. */
  readonly #askedAbout = new Set<string>();
  #judgingCookies: Promise<void> | undefined;
  /** Requests of which it isn't known yet whether they have to wait. */
  #undecided = 0;

  constructor(press: Press, pressed: PageRequests) {
    this.#press = press;
    this.#pressed = pressed;
    press.onBegin = (isAfterAnother) => pressed.beginPress(isAfterAnother);
  }

  get press(): Press {
    return this.#press;
  }

  /** Whether a press holds the page now, or did so a moment ago, and the owner hasn't gone on there. */
  get hasPress(): boolean {
    return this.#press.state !== "off" && !this.#press.isHandedOver;
  }

  /** Whether a press may have left its deed to the page's storage. */
  get mayHaveKept(): boolean {
    return this.hasPress && !this.#press.hasTold;
  }

  /** What the agent has written into pages: no other site may read it. */
  noteTyped(typed: readonly string[]): void {
    this.#typed.note(typed);
  }

  noteAccounts(sites: readonly string[]): void {
    this.#accounts = new Set(sites);
  }

  get isDeciding(): boolean {
    return this.#undecided > 0;
  }

  /** `requests`: what is known of the page that sends it. */
  async judge(stopped: JudgedRequest, requests: PageRequests, tell: (isAllowed: boolean) => void): Promise<void> {
    this.#undecided++;
    await this.#decide(stopped, requests, this.#order.queue(stopped.request, tell)).finally(() => this.#undecided--);
  }

  async #decide(stopped: JudgedRequest, requests: PageRequests, tell: (isAllowed: boolean) => void): Promise<void> {
    const press = this.#press;
    const { number, state } = press;
    // Its address says as much when the browser only asks about it, so it is judged by then.
    if (this.#askedAbout.delete(nameOfRequest(stopped))) return tell(true);
    const paused = await requests.meantBy(stopped);
    const sent = { ...paused.request, body: bodyOf(paused.request) };
    const isDenied = press.isHandedOver && press.denied.areThere && press.denied.include(sent, await requests.causes.nameOf(paused));
    const wasLeftToHim = press.isHandedOver && (await requests.causes.wereLeftToNextPress(paused));
    const isHis = press.isHandedOver && !wasLeftToHim && (press.hasOwnerJustPressed || press.isLate || !(await requests.causes.wereThereBefore(paused)));
    const isFreed = state === "off" || (isHis && !isDenied);
    const answer = async (mayLeave: boolean) => {
      const isAllowed = mayLeave && (isFreed || (await this.#areCookiesJudged(paused.request.url, requests)));
      if (isAllowed) requests.letGo(paused);
      if (isAllowed && paused.networkId !== stopped.networkId) this.#askedAbout.add(nameOfRequest(paused));
      tell(isAllowed);
    };
    const { request, resourceType } = paused;
    const isForFile = !/^(?:Document|XHR|Fetch)$/.test(resourceType);
    const findCode = () => requests.causes.codeOf(paused);
    const wasRefused = isDenied || refusedDeeds.include(sent, isForFile) || (await refusedDeeds.areTriedByPage(sent, findCode));
    if ((await requests.tellsKeys(paused)) || (await requests.tellsLetters(paused))) return answer(false);
    const secret = requests.secretLeavingWith(request);
    // Nobody can be asked. A script of the page could send it in any disguise, but a form may have been written by anybody.
    if (isFreed) return answer(!wasRefused && (!secret || resourceType === "XHR" || resourceType === "Fetch") && !(await this.#isUnwanted(paused, sent, requests)));
    // A timer of the press may tell another page what to send, at any time.
    const isAnswered = press.isAnswered && requests === this.#pressed;
    const holdsLoading = this.#holdsLoading(requests);
    const isOnOpening = !wasRefused && !secret && (await requests.deedsOnOpening.include(paused, { accounts: this.#accounts, holdsLoading }));
    const isByItself = isOnOpening || (!press.isHandedOver && !wasRefused && !holdsLoading && (await requests.isByItself(paused, isAnswered)));
    const wasSetAside = setAside.include(sent) && (await requests.mayTellKept(paused));
    if (!wasRefused && !secret && !wasSetAside && !isOnOpening && (await requests.isFree(paused, { isByItself, holdsLoading, accounts: this.#accounts, isJudged: press.isJudged, isUnderWay: press.state === "on" }))) {
      // A picture's address can tell another site what was typed here.
      const mayTell = resourceType !== "Document" && requests.areForOthers(request.url) && this.#typed.wereThere;
      if (mayTell && this.#typed.areIn({ url: request.url, postData: sent.body })) return answer(false);
      if (!mayTell || (await requests.tellsNothing(paused))) return answer(true);
    }
    // The page does without it: it asks again once somebody wants to see that.
    if (isPrefetch(request)) return answer(false);
    const kept = this.#keptFor(requests);
    const answerHeld = (isAllowed: boolean) => {
      if (isAllowed) {
        void requests.noteAllowed(paused, isByItself);
        setAside.noteSent(sent);
        setAside.noteSeen(requests.address, kept);
        if (!isByItself && request.method !== "GET") this.#press.hasTold = true;
      }
      void answer(isAllowed);
    };
    if (press.verdictFor(number, isByItself) === undefined) {
      // So that one look sees both.
      void this.#areCookiesJudged(request.url, requests);
      const described = await requests.describe(paused);
      const pageCode = requests.areOfLoadingPage ? await findCode() : "";
      press.denied.noteWay(sent, await requests.causes.nameOf(paused));
      const isOwnerThere = isDenied || wasLeftToHim || (press.isOwnerThere && !wasRefused);
      // It may be over meanwhile.
      if (press.verdictFor(number, isByItself) === undefined) return press.hold({ ...described, headers: withKept(described.headers, kept), wasRefused, isForOther: wasRefused && refusedDeeds.namesOther(sent), secretOf: secret?.name, isByItself: isOnOpening ? "opening" : isByItself, isOwnerThere }, (isAllowed) => {
        if (isAllowed) secret?.allow(request.url);
        if (isAllowed && described.cause !== "link") requests.noteOpened(paused);
        answerHeld(isAllowed);
      }, pageCode);
    }
    answerHeld(!secret && (press.verdictFor(number, isByItself) ?? false));
  }

  /** While nobody does anything there, a page may not send what a press has left to it before the studio ended, nor lead on to a deed as it opens by itself. */
  async #isUnwanted(paused: JudgedRequest, sent: SentRequest, requests: PageRequests): Promise<boolean> {
    if (this.hasPress) return false;
    const page = requests.leadingAwayUnasked(paused);
    if (page === "") return setAside.includeLeftOver(sent) && requests.mayTellKept(paused);
    // It may be the address of the page from now on, which opens with it the next time.
    for (const site of [page, sent.url]) refusedDeeds.add({ ...sent, page: site });
    return true;
  }

  /** For a socket that was kept out. `sockets`: where it may come in when the page tries again. */
  judgeOpening(url: string, requests: PageRequests, sockets: SocketGate): void {
    const press = this.#press;
    const wasRefused = refusedDeeds.include({ method: "GET", url, body: "" });
    const secret = requests.secretLeavingWith({ url });
    const isFree = requests.areOfLoadingPage && !reachesHome(url, requests.address) && !wasRefused && !secret;
    const answer = (isAllowed: boolean) => {
      if (isAllowed) secret?.allow(url);
      if (isAllowed) void sockets.letIn(url);
    };
    const verdict = isFree || press.verdictFor(press.number, press.isLate && !wasRefused);
    if (verdict === undefined) press.hold({ ...requests.describeOpening(url), wasRefused, secretOf: secret?.name }, answer);
    else answer(verdict && !secret);
  }

  /** For what goes to other browsers without a request, for workers that no gate sees, and for the words with which a connection ends. */
  async judgeCall(sent: SentByCall, requests: PageRequests, answer: (isAllowed: boolean) => void): Promise<void> {
    if (sent.method === "SEND") return this.judgeMessage(sent, requests, gateOfClosing(answer));
    const press = this.#press;
    const isPlainWorker = sent.method === "GET" && !(await requests.files.tellByWorker(sent.url));
    const wasRefused = refusedDeeds.include(sent);
    const secret = this.hasPress ? requests.secretLeavingWith({ url: sent.url, postData: sent.body }) : undefined;
    const isOfLoading = requests.areOfLoadingPage && !this.#holdsLoading(requests);
    const isFree = (isPlainWorker || isOfLoading || !this.hasPress) && !wasRefused && !secret;
    const verdict = isFree || press.verdictFor(press.number, press.isLate && !wasRefused);
    if (verdict === undefined) press.hold({ ...requests.describeMessage(sent), wasRefused, secretOf: secret?.name }, answer);
    else answer(verdict && !secret);
  }

  /** For one that the page has made itself, and puts among the owner's downloads. */
  judgeFile(name: string, requests: PageRequests): Promise<boolean> {
    const press = this.#press;
    const sent = { method: "SAVE", url: requests.address, body: `Puts a file among the owner's downloads that the page has made itself: ${JSON.stringify(name)}` };
    const wasRefused = refusedDeeds.include(sent);
    const verdict = !this.hasPress || press.verdictFor(press.number, press.isLate && !wasRefused);
    return verdict === undefined ? new Promise((resolve) => press.hold({ ...requests.describeMessage(sent), wasRefused }, resolve)) : Promise.resolve(verdict);
  }

  /** `sockets`: where it waits. */
  async judgeMessage(message: SentMessage, requests: PageRequests, sockets: MessageGate): Promise<void> {
    const press = this.#press;
    const holdsLoading = this.#holdsLoading(requests);
    const mayBeJudged = sockets.isClosed && this.hasPress && !message.isHeartbeat && !message.isUnreadable;
    const isOnOpening = mayBeJudged && requests.deedsOnOpening.canCome && (await requests.deedsOnOpening.includeMessage(message, this.#accounts));
    const isUsual = requests.isFreeMessage(message, holdsLoading || isOnOpening) && !reachesHome(message.url, requests.address);
    const isOwn = message.isHeartbeat || (isUsual && !(await requests.files.mayBeInMessage(message, mayBeJudged && !requests.areOfLoadingPage)));
    const isFree = isOwn || !this.hasPress;
    if (!sockets.isClosed) return;
    const wasRefused = refusedDeeds.include(message) || (!this.hasPress && setAside.includeLeftOver(message));
    const secret = this.hasPress ? requests.secretLeavingWith({ url: message.url, postData: message.body }) : undefined;
    const isByItself = isOnOpening || (press.isLate && !wasRefused);
    const verdict = (isFree && !wasRefused && !secret) || press.verdictFor(press.number, isByItself);
    const kept = this.#keptFor(requests);
    const answer = (isAllowed: boolean) => {
      if (isAllowed) secret?.allow(message.url);
      if (isAllowed) setAside.noteSeen(requests.address, kept);
      void sockets.answer(message, isAllowed);
    };
    if (verdict === undefined) press.hold({ ...requests.describeMessage(message), headers: withKept("", kept), wasRefused, secretOf: secret?.name, isByItself: isOnOpening ? "opening" : undefined }, answer);
    else answer(verdict && !secret);
  }

  #holdsLoading(requests: PageRequests): boolean {
    return this.#press.holdsLoading || (this.hasPress && requests.loadsForPress);
  }

  /** What a page that only loads may send, as a press before has left it there. */
  #keptFor(requests: PageRequests): Kept[] {
    return this.#holdsLoading(requests) ? setAside.unseenAt(requests.address).filter((kept) => cookieOf(kept) === undefined) : [];
  }

  /** What the press has set leaves with whatever goes to that site. Refused, it is put back, and the page goes on without it. */
  async #areCookiesJudged(url: string, requests: PageRequests): Promise<boolean> {
    if (!url.startsWith("http")) return true;
    for (let tries = 0; (await this.#cookiesWith(url)).length > 0; tries++) {
      if (tries === mostCookieTries) return false;
      this.#judgingCookies ??= this.#askAboutCookies(url, requests).finally(() => void (this.#judgingCookies = undefined));
      await this.#judgingCookies;
    }
    return true;
  }

  async #cookiesWith(url: string): Promise<Kept[]> {
    await this.#pressed.cookies.readFor(url);
    const cookies = setAside.unseenAt(url).filter((kept) => cookieOf(kept) !== undefined);
    // The site has answered with it to what was allowed, as when somebody signs in.
    const answers = this.#press.hasTold ? cookies.filter(({ value }) => isCode(value)) : [];
    this.#letStand(url, answers);
    return cookies.filter((kept) => !answers.includes(kept));
  }

  async #askAboutCookies(url: string, requests: PageRequests): Promise<void> {
    const press = this.#press;
    const cookies = await this.#cookiesWith(url);
    const body = new URLSearchParams(cookies.map((kept): [string, string] => [cookieOf(kept) ?? "", kept.value])).toString();
    const sent = { method: "COOKIE", url: new URL("/", url).href, body };
    const held = { ...sent, cause: "script", page: requests.address, wasRefused: refusedDeeds.include(sent) } as const;
    const putBack = this.#pressed.cookies.wayBack(namesOf(cookies));
    const isAllowed = press.verdictFor(press.number) ?? (await new Promise<boolean>((resolve) => press.hold(held, resolve)));
    if (isAllowed) return this.#letStand(url, cookies);
    await putBack();
    for (const { place } of cookies) setAside.note(url, { place, value: "" }, true);
  }

  #letStand(url: string, cookies: readonly Kept[]): void {
    setAside.noteSeen(url, cookies);
    this.#pressed.cookies.letStand(namesOf(cookies));
  }
}

function nameOfRequest({ networkId = "", request }: JudgedRequest): string {
  return `${networkId} ${request.method} ${request.url}`;
}

function withKept(headers = "", kept: readonly Kept[]): string {
  return [headers, ...kept.map(describeKept)].filter(Boolean).join("\n");
}

function namesOf(cookies: readonly Kept[]): Set<string> {
  return new Set(cookies.flatMap((kept) => cookieOf(kept) ?? []));
}
