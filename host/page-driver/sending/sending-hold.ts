import { setTimeout as sleep } from "node:timers/promises";
import { parseWebAddress } from "#common/net/address.ts";
import { publicSite } from "#common/net/public-site.ts";
import type { HeldRequest, KeptForLater } from "#common/operations/page-driver-operations.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { RequestGate } from "../../browser/request-gate.ts";
import { shutSideDoors } from "../../browser/side-doors.ts";
import type { SiteWorkers } from "../../browser/site-workers.ts";
import { holdWorkerClosings } from "../../browser/socket-closings.ts";
import { awaitOpening, forgetOpenings, holdThatOpens, isAwaited } from "./awaited-openings.ts";
import { holdCalls, holdCallsLater } from "./calls/page-calls.ts";
import { PageExits } from "./page-exits.ts";
import { PageRequests, type DrivenPage } from "./page-requests.ts";
import { Press } from "./press.ts";
import { refusedDeeds } from "./refused-deeds.ts";
import type { SecretInPage } from "./secrets-in-page.ts";
import { SendingJudge } from "./sending-judge.ts";
import { cookieOf, describeKept, setAside } from "./set-aside.ts";

/** What a step of the agent is about to do. */
interface Occasion {
  /** The address that it opens, perhaps in another tab. */
  opens?: string | undefined;
  /** The owner has opened that address before, and left its tab open. */
  isOwnersAddress?: boolean | undefined;
  /** What the agent has written into pages, and no other site may read. */
  typed?: readonly string[] | undefined;
  /** Somebody has written something there, if only words of the owner's. */
  hasWriting?: boolean | undefined;
  /** Others have named that address: what its page tells while it loads may be the deed. */
  holdsLoading?: boolean | undefined;
  /** The sites that know the owner. */
  accounts?: readonly string[] | undefined;
}

const longestLayingMs = 300;
/** What a page sends as it is left comes within this time. */
const answerLookMs = 150;

/** Of all pages that are open. */
const holds = new Set<SendingHold>();

/** While it holds a page, what the page and those beside it send waits for an answer, unless a fact sets it free. */
export class SendingHold {
  readonly #requests: PageRequests;
  readonly #siteWorkers: SiteWorkers | undefined;
  readonly #isOwners: boolean;
  readonly #press = new Press();
  readonly #judge: SendingJudge;
  readonly #exits: PageExits;
  /** For the frames of a page in the owner's own browser. */
  readonly #laterCalls = new Set<() => Promise<unknown>>();
  readonly #unfollow = refusedDeeds.onChange(() => this.#rest());
  #opener: SendingHold | undefined;
  /** The page that this one is held with. */
  #leader: SendingHold | undefined;
  /** Pages that the step has opened, and those that could act for this one: pages of a site tell each other what to do. */
  readonly #followers = new Set<SendingHold>();
  /** By site, a page where something was pressed here, and may have been kept for later. */
  readonly #pressedAt = new Map<string, string>();
  /** What its step opens, the owner has opened before. */
  #opensForOwner = false;
  /** Where the studio has sent it last. */
  #leadsTo = "";
  #isGone = false;

  constructor(page: DrivenPage, siteWorkers: SiteWorkers | undefined) {
    this.#requests = new PageRequests(page, () => this.#rest());
    this.#siteWorkers = siteWorkers;
    this.#isOwners = page.isOwners ?? false;
    this.#judge = new SendingJudge(this.#press, this.#requests);
    this.#exits = new PageExits(this.#requests, this.#judge, siteWorkers);
    this.#press.onOver = () => void this.#endHandedOver();
    holds.add(this);
  }

  /** A step is under way here, or something that it wants to send still waits for an answer. */
  get isAtWork(): boolean {
    return [this, this.#leader ?? this].some((page) => page.#press.isAtWork);
  }

  /** Whether the page may still send what a press was for. */
  get mayActOnLeaving(): boolean {
    return this.#findJudge().hasPress;
  }

  /** Until all that the page has sent just now has its answer. */
  async awaitAnswers(): Promise<void> {
    do await this.awaitHeld();
    while (this.#press.isWaiting || (this.#leader ?? this).#press.isWaiting);
  }

  /** Until all that the page has sent just now has left, or waits for an answer. */
  async awaitHeld(): Promise<void> {
    do await sleep(answerLookMs, undefined, { ref: false });
    while (this.#findJudge().isDeciding);
  }

  /** Whether the page could send something through a connection that can't be held. */
  get hasSocket(): boolean {
    return [this, ...this.#followers].some((page) => page.#exits.haveSocket) || this.#exits.haveWorkerSocket;
  }

  /** Whether a press could change something for good without sending anything. */
  hasOnlyCopy(): Promise<boolean> {
    return this.#requests.hasOnlyCopy();
  }

  /** What presses have left in the browser, which the pages of a site may send later, and nobody has let stand. `verdict`: somebody has seen it. */
  async keptUnseen(verdict?: "wanted" | "unwanted"): Promise<KeptForLater[]> {
    const { address, leftInAddress } = this.#requests;
    const find = () => [...this.#pressedAt].map(([site, page]) => ({ site, page, kept: setAside.unseenAt(page).filter((one) => cookieOf(one) === undefined) }));
    if (verdict === "unwanted") await setAside.putBack(find().flatMap(({ kept }) => kept));
    if (verdict === "wanted") {
      for (const { page, kept } of find()) setAside.noteSeen(page, kept);
      leftInAddress.begin(address, true);
    }
    const inAddress = leftInAddress.findIn(address);
    const all = [...find(), { site: publicSite(address), kept: inAddress ? [{ place: "the page's address", value: inAddress }] : [] }];
    if (verdict) this.#pressedAt.clear();
    return all.flatMap(({ site, kept }) => kept.map((one) => ({ site, text: describeKept(one) })));
  }

  /** Whether a file may stay that is about to be saved. What a site gives was judged as it was asked for, but a page can also make one without any request. */
  async judgeFile(url: string, name: string): Promise<boolean> {
    return !/^(?:blob|data|filesystem):/i.test(url) || this.#findJudge().judgeFile(name, this.#requests);
  }

  /** To be called for the page and each of its frames. */
  hear(session: DevToolsSession): void {
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId && this.#press.isHandedOver) this.end();
    });
    this.#hearRequests(session);
    const judgeCall: Parameters<typeof holdCalls>[1] = (sent, answer) => void this.#findJudge().judgeCall(sent, this.#requests, answer);
    // There, sites look for whatever was laid into their pages, and the owner's own calls are to go their way.
    if (this.#isOwners) this.#laterCalls.add(holdCallsLater(session, judgeCall));
    else holdCalls(session, judgeCall);
    this.#exits.hearSiteWorkers(session);
    setAside.hear(session, () => this.#findJudge().hasPress && !this.#requests.areOfLoadingPage, () => this.#findJudge().mayHaveKept);
    this.#add(new RequestGate(session), this.#requests);
  }

  /** What the page's own workers send leaves through the page. */
  hearWorker(session: DevToolsSession): void {
    this.#hearRequests(session);
    if (this.#isOwners) return;
    shutSideDoors(session);
    holdWorkerClosings(session, (message, gate) => void this.#findJudge().judgeMessage(message, this.#requests, gate));
  }

  /** To be called before a window begins that another page has opened: a press there may send its form here. */
  follow(opener: SendingHold): void {
    this.#opener = opener;
    this.#requests.follow(opener.#requests);
    const isHeld = opener.#press.state !== "off" || opener.#requests.secrets.areThere;
    const holder = isHeld ? opener : opener.#leader;
    if (!holder) return;
    this.#join(holder);
    this.#requests.causes.calls.follow();
  }

  /**
   * To be called before the studio itself opens another address in the page, or goes back ("" for the address). What the page still sends while it
   * is left may come of the press before: the owner has stopped it, and closes its tab. `opensAnew`: the page was open before, as when the studio ended, and
   * nobody has just asked for its address.
   */
  expectLeaving(address = "", opensAnew = false): void {
    this.#requests.endLoading();
    this.#requests.expectLeaving(parseWebAddress(address)?.href ?? address);
    this.#press.freeLoading();
    this.#leadsTo = address;
    const sender = holdThatOpens(address);
    this.#requests.wereOpenedAnew = opensAnew && !sender;
    if (sender && sender.#opensForOwner) this.#requests.noteOwnersOpening();
    if (!sender && !opensAnew && this.#press.state !== "on") {
      this.#requests.noteOwnersOpening();
      // He may open what he has refused to the agent.
      refusedDeeds.delete({ method: "GET", url: address || this.#requests.address, body: "" });
    }
    if (!sender) this.#rest();
    if (!sender || sender === this) return;
    this.#join(sender);
    this.#requests.causes.calls.follow();
  }

  async begin({ opens = "", isOwnersAddress = false, typed = [], hasWriting = false, holdsLoading = false, accounts = [] }: Occasion = {}): Promise<void> {
    if (hasWriting) this.#requests.files.noteWriting();
    this.#pressedAt.set(publicSite(this.#requests.address), this.#requests.address);
    this.#requests.endLoading();
    this.#partFromLeader();
    this.#leave();
    // What is closed since the press before stays so: a page that shows a dialog can't close it again before the answer.
    this.#press.begin(holdsLoading);
    this.#letOthersGo();
    this.#judge.noteTyped(typed);
    this.#judge.noteAccounts(accounts);
    this.#opensForOwner = isOwnersAddress;
    if (opens) awaitOpening(opens, this);
    for (const page of holds) if (this.#canTell(page)) {
      // Little still comes of the press there, and what this one tells the page is to be judged with it.
      if (page.#press.isLate) page.end();
      if (page.#press.state === "off") page.#join(this);
    }
    // Another page may stand still.
    for (const page of this.#followers) void page.#exits.shutToNewSockets();
    for (const requests of this.#exits.gates.values()) requests.endLoading();
    await Promise.all([this.#exits.close(), this.#exits.shutToNewSockets(), this.#requests.causes.calls.followAnew(), opens === "" && this.#holdCallsNow(), opens === "" && !this.#isOwners && this.#requests.causes.listeners.begin()]);
  }

  /** To be called before something from the vault is typed into the page. Gives back what is to be called after its last key. */
  async guard(secret: SecretInPage): Promise<() => void> {
    const { secrets } = this.#requests;
    secrets.beginTyping(secret);
    await this.#exits.close();
    return () => secrets.endTyping();
  }

  /** The press is over. `isWatched`: somebody goes on to judge what comes of it a little later. */
  release(isWatched = false): void {
    if (this.#press.state !== "on") return this.giveWay();
    forgetOpenings(this);
    this.#press.release(isWatched);
  }

  /** To be called before anybody does anything else in the page. */
  giveWay(): void {
    this.#requests.endLoading();
    if (this.#press.state === "after") this.end();
    this.#partFromLeader();
  }

  /**
   * To be called before the owner himself does something in the page: then it may send whatever he brings about, but not what a press of the agent has put
   * off, as for as long as "Undo" is offered. His input has to wait for what this gives back. `hitsControl`: what he presses with the mouse brings something
   * about only if there is anything to press.
   */
  giveToOwner(hitsControl?: () => Promise<boolean>): Promise<void> | undefined {
    // In a page where the agent has pressed nothing, whatever comes is his.
    const { press } = this.#findJudge();
    const areHeld = (press.isJudged && !press.isHandedOver) || this.#haveRefused;
    const mayBeIdle = hitsControl && !this.#isOwners && areHeld;
    if (!hitsControl) {
      this.#requests.causes.listeners.forgetLeft();
      this.#press.denied.forgetLeft();
    }
    return mayBeIdle ? hitsControl().then((hits) => (hits ? this.#takeOverByPress() : press.noteIdlePress())) : this.#takeOver(hitsControl !== undefined);
  }

  async #takeOverByPress(): Promise<void> {
    await this.#requests.causes.listeners.findLeft();
    this.#press.denied.noteLeft(setAside.unseenAt(this.#requests.address).filter((kept) => cookieOf(kept) === undefined));
    await this.#takeOver(true);
  }

  /** `isByPress`: he hasn't written anything, which could be all that the page keeps. */
  #takeOver(isByPress = false): Promise<void> | undefined {
    const wasHandedOver = this.#press.isHandedOver;
    this.#requests.causes.listeners.forget();
    // In his own browser, his press is heard of only once it has happened.
    const isHandedOver = !this.#isOwners && this.#press.handOver();
    if (isHandedOver) {
      this.#requests.endLoading();
      this.#partFromLeader();
      this.#letOthersGo();
      this.#exits.openAllButGates();
    } else this.giveWay();
    this.#leave();
    this.#requests.secrets.forget();
    if (!isHandedOver) this.#requests.causes.calls.end();
    const isOwnSite = (site: string) => this.#requests.origins.areOfSite(site);
    refusedDeeds.forgetSites(isOwnSite);
    if (isHandedOver && isByPress) setAside.leaveOver(isOwnSite);
    else setAside.forgetSites(isOwnSite);
    this.#requests.cookies.forget();
    this.#rest();
    return isHandedOver && !wasHandedOver ? this.#requests.causes.calls.followOwner() : undefined;
  }

  /** To be called as he scrolls: many a list goes on with that. */
  noteOwnersScroll(): void {
    if (this.#press.isHandedOver) this.#press.handOver();
  }

  end(): void {
    this.#press.end();
    this.#letOthersGo();
    this.#rest();
  }

  /** To be called when the page is gone. */
  close(): void {
    this.#isGone = true;
    holds.delete(this);
    this.#exits.forgetPage();
    this.#requests.causes.calls.end();
    this.#leave();
    this.end();
  }

  /** See `Press`. */
  next(): Promise<HeldRequest[] | null> {
    return this.#press.next();
  }

  answer(isAllowed: boolean, ids?: readonly number[]): void {
    this.#press.answer(isAllowed, ids);
  }

  /** What is being looked at still gets its answer. */
  async #endHandedOver(): Promise<void> {
    await this.awaitAnswers();
    if (this.#press.isHandedOver) this.end();
  }

  #hearRequests(session: DevToolsSession): void {
    this.#requests.hear(session);
    this.#requests.usual.hear(session, () => this.#findJudge().hasPress);
    session.on("Network.requestWillBeSent", ({ type }) => type === "Document" && this.#rest());
    this.#exits.hearSockets(session, () => this.#findJudge());
  }

  async #holdCallsNow(): Promise<void> {
    const holding = Promise.all([...this.#laterCalls].map((hold) => hold()));
    // A page that shows a dialog doesn't answer.
    await Promise.race([holding, sleep(longestLayingMs, undefined, { ref: false })]);
  }

  #findJudge(): SendingJudge {
    return ((this.#press.state === "off" && this.#leader) || this).#judge;
  }

  /** Windows that have opened each other can do so, too. */
  #canTell(page: SendingHold): boolean {
    const isNear = page.#first === this.#first || !this.#requests.areForOthers(page.#requests.address);
    return page !== this && page.#siteWorkers === this.#siteWorkers && isNear;
  }

  get #first(): SendingHold {
    return this.#opener ? this.#opener.#first : this;
  }

  /** A press here says nothing about what still comes of the one there, unless the two pages can tell each other what to do. */
  #partFromLeader(): void {
    const leader = this.#leader;
    if (leader && leader.#press.state === "after" && !this.#canTell(leader)) this.#leave();
    else leader?.giveWay();
  }

  #join(leader: SendingHold): void {
    this.#leave();
    this.#leader = leader;
    leader.#followers.add(this);
    for (const [gate, requests] of this.#exits.gates) leader.#add(gate, requests);
    void this.#exits.closeSockets();
  }

  #leave(): void {
    const leader = this.#leader;
    if (!leader) return;
    this.#leader = undefined;
    leader.#followers.delete(this);
    leader.#exits.giveBack(this.#exits);
    this.#rest();
  }

  #letOthersGo(): void {
    forgetOpenings(this);
    for (const page of this.#followers) page.#leave();
  }

  #add(gate: RequestGate, requests: PageRequests): void {
    this.#exits.add(gate, requests);
    if (this.#leader) this.#leader.#add(gate, requests);
    if (this.#press.state !== "off" || this.#mustStayClosed) void this.#exits.closeGate(gate);
  }

  /** Without a press, a page is held only as long as it could send something that was refused, or that the vault has given it. */
  #rest(): void {
    if (this.#press.state !== "off" || this.#leader) return;
    if (this.#mustStayClosed) return void this.#exits.close();
    this.#exits.open();
    if (this.#isGone) this.#unfollow();
  }

  get #mustStayClosed(): boolean {
    // With a leader, its judge keeps the gates: the one here knows of no press, and would let all go that nobody has refused yet.
    return !this.#leader && (this.#requests.secrets.areThere || this.#requests.wereOpenedAnew || this.#haveRefused);
  }

  get #haveRefused(): boolean {
    return haveRefused((site) => this.#requests.origins.areOfSite(site)) || haveRefusedAt(this.#leadsTo);
  }
}

/** Such a page has to begin empty: its browser asks for a first address before anybody can hold it. */
export function isHeldFromStart(address: string): boolean {
  return isAwaited(address) || haveRefusedAt(address);
}

function haveRefusedAt(address: string): boolean {
  const wanted = publicSite(address);
  return wanted !== "" && haveRefused((site) => site === wanted);
}

/** Whether pages of such sites may send by themselves what was refused, or what nobody has looked at before the studio ended. */
function haveRefused(isSite: (site: string) => boolean): boolean {
  return refusedDeeds.areOf(isSite) || setAside.haveLeftOver(isSite);
}
