import { setTimeout as sleep } from "node:timers/promises";
import { parseWebAddress } from "#common/net/address.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { RequestGate, type PausedRequest } from "../../browser/request-gate.ts";
import type { PageWithWorkers, SiteWorkers } from "../../browser/site-workers.ts";
import { SocketGate, type SentMessage } from "../../browser/socket-gate.ts";
import { isPrefetch } from "./free-requests.ts";
import { HeldRequests } from "./held-requests.ts";
import { PageRequests, type DrivenPage } from "./page-requests.ts";
import { refusedDeeds } from "./refused-deeds.ts";
import { bodyOf } from "./request-body.ts";
import { nameOf } from "./request-news.ts";
import type { SecretInPage } from "./secrets-in-page.ts";
import { TypedTexts } from "./typed-texts.ts";

/** Some pages let one take a press back, and send only then what it does. */
const longestUndoMs = 30_000;
const longestOthersMs = 500;

/** What a step of the agent is about to do. */
interface Occasion {
  /** The address that it opens, perhaps in another tab. */
  opens?: string | undefined;
  /** What the agent has written into pages, and no other site may read. */
  typed?: readonly string[] | undefined;
}

const ofLeftPage = "";

/** By address, the page that is held for a step which opens it. */
const openings = new Map<string, SendingHold>();
/** Of all pages that are open. */
const holds = new Set<SendingHold>();

/** Such a page has to begin empty: its browser asks for a first address before anybody can hold it. */
export function isHeldFromStart(address: string): boolean {
  return openings.has(keyOf(address));
}

function keyOf(address: string): string {
  return nameOf(parseWebAddress(address)?.href ?? address);
}

/** While it holds a page, what the page sends waits for an answer, unless a fact sets it free. */
export class SendingHold {
  readonly #requests: PageRequests;
  readonly #siteWorkers: SiteWorkers | undefined;
  /** Also those of pages that are held with this one, each with what is known of its page. */
  readonly #gates = new Map<RequestGate, PageRequests>();
  readonly #closed = new Set<RequestGate>();
  readonly #held = new HeldRequests();
  readonly #typed = new TypedTexts();
  readonly #sockets = new SocketGate(() => this.#requests.reload());
  readonly #unfollow = refusedDeeds.onChange(() => this.#rest());
  #opener: SendingHold | undefined;
  /** The page that this one is held with. */
  #leader: SendingHold | undefined;
  /** Pages that the step has opened, and those that could act for this one: pages of a site tell each other what to do. */
  readonly #followers = new Set<SendingHold>();
  /** "after": the press is over, but something may still come of it. */
  #state: "off" | "press" | "after" = "off";
  #presses = 0;
  /** Somebody goes on to judge what comes after the press. */
  #isWatched = false;
  /** For all that the press still sends. */
  #lastWord: boolean | undefined;
  #ending: NodeJS.Timeout | undefined;
  #isGone = false;

  constructor(page: DrivenPage, siteWorkers: SiteWorkers | undefined) {
    this.#requests = new PageRequests(page, () => this.#rest());
    this.#siteWorkers = siteWorkers;
    holds.add(this);
  }

  /** Whether the page could send something through a connection that can't be held. */
  get hasSocket(): boolean {
    const pages = [this, ...this.#followers];
    return pages.some((page) => page.#requests.hasSocket(page.#sockets.canClose)) || (this.#siteWorkers?.haveSocket(this.#asKeeper) ?? false);
  }

  /** To be called for the page and each of its frames. */
  hear(session: DevToolsSession): void {
    this.#requests.hear(session);
    this.#sockets.hear(session, this.#hearMessage);
    this.#siteWorkers?.hear(session, this.#asKeeper);
    this.#add(new RequestGate(session), this.#requests);
  }

  /** What the page's own workers send leaves through the page. */
  hearWorker(session: DevToolsSession): void {
    this.#requests.hear(session);
    this.#sockets.hear(session, this.#hearMessage);
  }

  /** To be called before a window begins that another page has opened: a press there may send its form here. */
  follow(opener: SendingHold): void {
    this.#opener = opener;
    this.#requests.follow(opener.#requests);
    const isHeld = opener.#state !== "off" || opener.#requests.secrets.areThere;
    const holder = isHeld ? opener : opener.#leader;
    if (holder) this.#join(holder);
  }

  /** To be called before the studio itself opens another address in the page, or goes back ("" for the address). */
  expectLeaving(address = ""): void {
    this.giveWay();
    this.#requests.expectLeaving(parseWebAddress(address)?.href ?? address);
    const sender = openings.get(keyOf(address));
    // The owner may open what he has refused to the agent.
    if (!sender && this.#state === "off") refusedDeeds.forget({ method: "GET", url: address, body: "" });
    if (sender && sender !== this) this.#join(sender);
  }

  async begin({ opens = "", typed = [] }: Occasion = {}): Promise<void> {
    this.#requests.endLoading();
    this.#leader?.giveWay();
    this.#leave();
    // What is closed since the press before stays so: a page that shows a dialog can't close it again before the answer.
    this.#held.beginAnew();
    this.#forgetPress();
    this.#state = "press";
    this.#typed.note(typed);
    if (opens) openings.set(keyOf(opens), this);
    for (const page of holds) if (page.#state === "off" && this.#canTell(page)) page.#join(this);
    for (const requests of this.#gates.values()) requests.endLoading();
    await this.#closeAll();
  }

  /** To be called before something from the vault is typed into the page. Gives back what is to be called after its last key. */
  async guard(secret: SecretInPage): Promise<() => void> {
    const { secrets } = this.#requests;
    secrets.beginTyping(secret);
    await this.#closeAll();
    return () => secrets.endTyping();
  }

  /**
   * The press is over. What still waits was never allowed, and neither is what the page sends a little later, unless somebody goes on
   * to judge it.
   */
  release(isWatched = false): void {
    if (this.#state !== "press") return this.giveWay();
    if (!isWatched) this.#held.answer(false);
    this.#forgetOpening();
    this.#isWatched = isWatched;
    this.#state = "after";
    this.#held.wake();
    this.#ending = setTimeout(() => this.end(), longestUndoMs).unref();
  }

  /** To be called before anybody does anything else in the page. */
  giveWay(): void {
    this.#requests.endLoading();
    if (this.#state === "after") this.end();
    this.#leader?.giveWay();
  }

  /** To be called before the owner himself does something in the page: then it may send whatever it likes. */
  giveToOwner(): void {
    this.giveWay();
    this.#leave();
    this.#requests.secrets.forget();
    refusedDeeds.forgetSites((site) => this.#requests.areOfSite(site));
  }

  end(): void {
    this.#held.answer(false);
    this.#forgetPress();
    this.#state = "off";
    this.#rest();
  }

  /** To be called when the page is gone. Its workers may live on. */
  close(): void {
    this.#isGone = true;
    holds.delete(this);
    this.#siteWorkers?.forget(this.#asKeeper);
    this.#leave();
    this.end();
  }

  /** All that has begun to wait since it was asked last, as soon as there is anything, or null at the end. */
  next(): Promise<HeldRequest[] | null> {
    const press = this.#presses;
    return this.#held.next(() => press !== this.#presses || !this.#isJudged);
  }

  /** For some of what waits; without `ids`, for all of it and for all that comes. */
  answer(isAllowed: boolean, ids?: readonly number[]): void {
    if (!ids) this.#lastWord = isAllowed;
    const answered = this.#held.answer(isAllowed, ids);
    for (const request of ids ? answered : []) {
      if (isAllowed) refusedDeeds.forget(request);
      else refusedDeeds.add(request);
    }
  }

  #forgetPress(): void {
    clearTimeout(this.#ending);
    this.#presses++;
    this.#isWatched = false;
    this.#lastWord = undefined;
    this.#held.wake();
    this.#forgetOpening();
    for (const page of this.#followers) page.#leave();
  }

  /** Windows that have opened each other can do so, too. */
  #canTell(page: SendingHold): boolean {
    const isNear = page.#first === this.#first || !this.#requests.areForOthers(page.#requests.address);
    return page !== this && page.#siteWorkers === this.#siteWorkers && isNear;
  }

  get #first(): SendingHold {
    return this.#opener ? this.#opener.#first : this;
  }

  #join(leader: SendingHold): void {
    this.#leave();
    this.#leader = leader;
    leader.#followers.add(this);
    for (const [gate, requests] of this.#gates) leader.#add(gate, requests);
    void this.#sockets.close();
  }

  #leave(): void {
    const leader = this.#leader;
    if (!leader) return;
    this.#leader = undefined;
    leader.#followers.delete(this);
    for (const gate of this.#gates.keys()) {
      leader.#open(gate);
      leader.#gates.delete(gate);
      this.#closed.delete(gate);
    }
    this.#rest();
  }

  /** Whoever opens that address now does it for another reason. */
  #forgetOpening(): void {
    for (const [url, hold] of openings) if (hold === this) openings.delete(url);
  }

  /** Without a press, a page is held only as long as it could send something that was refused, or that the vault has given it. */
  #rest(): void {
    if (this.#state !== "off") return;
    if (this.#requests.secrets.areThere || refusedDeeds.areOf((site) => this.#requests.areOfSite(site))) return void this.#closeAll();
    this.#sockets.open();
    for (const gate of this.#gates.keys()) this.#open(gate);
    this.#siteWorkers?.release(this.#asKeeper);
    if (this.#isGone) this.#unfollow();
  }

  get #isJudged(): boolean {
    return this.#state === "press" || this.#isWatched;
  }

  /** Undefined as long as each request is judged for itself. */
  #verdictFor(press: number): boolean | undefined {
    if (press !== this.#presses) return false;
    return this.#lastWord ?? (this.#isJudged ? undefined : false);
  }

  #add(gate: RequestGate, requests: PageRequests): void {
    this.#gates.set(gate, requests);
    if (this.#leader) this.#leader.#add(gate, requests);
    if (this.#state !== "off" || this.#requests.secrets.areThere) void this.#close(gate);
  }

  async #closeAll(): Promise<void> {
    const close = (areOwn: boolean) => {
      const gates = [...this.#gates].filter(([, requests]) => (requests === this.#requests) === areOwn);
      return Promise.all(gates.map(([gate]) => this.#close(gate)));
    };
    // Another page may stand still, such as one that shows a dialog.
    const others = Promise.race([close(false), sleep(longestOthersMs, undefined, { ref: false })]);
    await Promise.all([close(true), others, this.#sockets.close(), this.#siteWorkers?.keep(this.#asKeeper)]);
  }

  async #close(gate: RequestGate): Promise<void> {
    if (this.#closed.has(gate)) return;
    this.#closed.add(gate);
    // A frame or a window may go at any time.
    await gate.close(this.#judge).catch(() => this.#gates.delete(gate));
  }

  #open(gate: RequestGate): void {
    this.#closed.delete(gate);
    gate.open(this.#judge);
  }

  readonly #judge = async (paused: PausedRequest, gate: RequestGate): Promise<void> => {
    const requests = this.#gates.get(gate) ?? this.#requests;
    const press = this.#presses;
    const answer = (isAllowed: boolean) => {
      if (isAllowed) requests.letGo(paused);
      gate.answer(paused, isAllowed);
    };
    const { request, resourceType } = paused;
    const wasRefused = refusedDeeds.include({ ...request, body: bodyOf(request) });
    if (await requests.tellsKeys(paused)) return answer(false);
    const secret = requests.secretLeavingWith(request);
    // Nobody can be asked. A script of the page could send it in any disguise, but a form may have been written by anybody.
    if (this.#state === "off") return answer(!wasRefused && (!secret || resourceType === "XHR" || resourceType === "Fetch"));
    if (!wasRefused && !secret && (await requests.isFree(paused))) {
      // A picture's address can tell another site what was typed here.
      return answer(resourceType === "Document" || !requests.areForOthers(request.url) || !this.#typed.areIn(request));
    }
    // The page does without it: it asks again once somebody wants to see that.
    if (isPrefetch(request)) return answer(false);
    if (this.#verdictFor(press) === undefined) {
      const described = await requests.describe(paused);
      // It may be over meanwhile.
      if (this.#verdictFor(press) === undefined) return this.#held.add({ ...described, wasRefused, secretOf: secret?.name }, (isAllowed) => {
        if (isAllowed) secret?.allow(request.url);
        answer(isAllowed);
      });
    }
    answer(!secret && (this.#verdictFor(press) ?? false));
  };

  readonly #hearMessage = (message: SentMessage): void => {
    const holder = (this.#state === "off" && this.#leader) || this;
    holder.#judgeMessage(message, this.#sockets, this.#requests);
  };

  #judgeMessage(message: SentMessage, sockets: SocketGate, requests: PageRequests): void {
    const isFree = requests.isFreeMessage(message) || this.#state === "off";
    if (!sockets.isClosed) return;
    const wasRefused = refusedDeeds.include(message);
    const secret = this.#state === "off" ? undefined : requests.secretLeavingWith({ url: message.url, postData: message.body });
    const verdict = (isFree && !wasRefused && !secret) || this.#verdictFor(this.#presses);
    const answer = (isAllowed: boolean) => void sockets.answer(isAllowed);
    if (verdict === undefined) this.#held.add({ ...requests.describeMessage(message), wasRefused, secretOf: secret?.name }, answer);
    else answer(verdict);
  }

  readonly #asKeeper: PageWithWorkers = {
    isOfSite: (origin) => [...this.#gates.values()].some((requests) => requests.areOfOrigin(origin)),
    // No page hears of it by that number. It asks a worker itself only while it is left.
    receive: (paused, gate, isPassedOn) => void this.#judge({ ...paused, networkId: isPassedOn ? ofLeftPage : undefined }, gate),
    receiveMessage: (message, sockets) => this.#judgeMessage(message, sockets, this.#requests),
    reload: () => this.#requests.reload(),
  };
}
