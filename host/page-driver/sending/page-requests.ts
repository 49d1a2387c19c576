import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { publicSite } from "#common/net/public-site.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { OpenSockets } from "../../browser/open-sockets.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { PausedRequest } from "../../browser/request-gate.ts";
import type { SentMessage } from "../../browser/socket-gate.ts";
import { RequestCauses } from "./causes/request-causes.ts";
import { WhatBegan } from "./causes/what-began.ts";
import { CreatedRecords } from "./created-records.ts";
import { DeedsOnOpening } from "./free/deeds-on-opening.ts";
import { hasFileName } from "./free/fetched-files.ts";
import { FramesOfPress } from "./free/frames-of-press.ts";
import { FreeRequests, type JudgedRequest } from "./free/free-requests.ts";
import { OwnersCookies } from "./free/owners-cookies.ts";
import { TellingFiles } from "./free/telling-files.ts";
import { isAsking } from "./free/told-on-opening.ts";
import { UsualOnOpening } from "./free/usual-on-opening.ts";
import { isPlainWayOn, WaysOn } from "./free/ways-on.ts";
import { LeftInAddress } from "./kept/left-in-address.ts";
import { OnlyCopy } from "./kept/only-copy.ts";
import { ScriptCookies } from "./kept/script-cookies.ts";
import { WindowName } from "./kept/window-name.ts";
import { MadeUpAddresses } from "./made-up-addresses.ts";
import { PageOpenings } from "./page-openings.ts";
import { PageOrigins } from "./page-origins.ts";
import type { PageParts } from "./page-parts.ts";
import { PageReload } from "./page-reload.ts";
import { bodyOf } from "./request-body.ts";
import { RequestNews, type BegunRequest } from "./request-news.ts";
import { SecretsInPage, type SecretInPage } from "./secrets-in-page.ts";
import { placeOfCookie, setAside } from "./set-aside.ts";
import { madeUpReferrer, ToldByHeaders } from "./told-by-headers.ts";
import type { SentText } from "./typed-texts.ts";

export interface DrivenPage {
  session?: DevToolsSession;
  /** The address that it shows. */
  addressOf(): string;
  /** Whether a link to this address stands in it. */
  hasLink(address: string): Promise<boolean>;
  /** Whether it has a place for the picture of this address. */
  hasPicture(address: string): Promise<boolean>;
  /** It stands in the owner's own browser: there he opens an address without the host. */
  isOwners?: boolean;
}

/** What is known of the press that a request may come of. */
interface PressState {
  /** It comes of something else. */
  isByItself: boolean;
  /** Others have named the address that the page loads from. */
  holdsLoading: boolean;
  /** The sites that know the owner. */
  accounts: ReadonlySet<string>;
  /** Somebody judges what comes of it now. */
  isJudged: boolean;
  /** The step itself isn't over. */
  isUnderWay: boolean;
}

const halfBody = 50_000;

/** What one page sends, how it came about, and whether anybody has to judge it. */
export class PageRequests {
  readonly secrets: SecretsInPage;
  readonly causes: RequestCauses;
  readonly reloading: PageReload;
  readonly origins = new PageOrigins();
  readonly files: TellingFiles;
  readonly deedsOnOpening: DeedsOnOpening;
  readonly #page: DrivenPage;
  readonly #news = new RequestNews();
  readonly #free = new FreeRequests();
  readonly #frames: FramesOfPress;
  readonly #began: WhatBegan;
  readonly #sockets = new OpenSockets();
  readonly #headers = new ToldByHeaders();
  readonly #madeUp = new MadeUpAddresses();
  readonly #ownersCookies: OwnersCookies;
  readonly #openings = new PageOpenings();
  readonly usual = new UsualOnOpening(this.#free, this.#openings);
  readonly #created = new CreatedRecords();
  readonly cookies = new ScriptCookies(({ name, value }) => setAside.note(this.address, { place: placeOfCookie(name), value }, true));
  readonly #windowName = new WindowName((value) => setAside.note(this.address, { place: "the window's name", value }, true));
  readonly leftInAddress = new LeftInAddress();
  readonly #onlyCopy = new OnlyCopy();
  readonly #waysOn = new WaysOn();
  /** Nobody has asked for the page, nor done anything there since. */
  wereOpenedAnew = false;
  #opener: PageRequests | undefined;
  /** What it tells while it loads may be what a press has meant. */
  #loadsForPress = false;
  #beforeNextPage = () => {};

  constructor(page: DrivenPage, onSecretsGone: () => void) {
    this.#page = page;
    this.#ownersCookies = new OwnersCookies(page);
    const parts: PageParts = { page, addressOf: () => this.address, news: this.#news, free: this.#free, origins: this.origins, openings: this.#openings, usual: this.usual, cookies: this.#ownersCookies };
    this.files = new TellingFiles(parts);
    this.#frames = new FramesOfPress(parts);
    this.#began = new WhatBegan(parts);
    this.deedsOnOpening = new DeedsOnOpening(parts);
    this.causes = new RequestCauses(this.#news, page.session);
    this.secrets = new SecretsInPage(onSecretsGone);
    this.reloading = new PageReload(page, (url) => this.expectLeaving(url));
  }

  /** A form may send it through a window that it opens. */
  secretLeavingWith(sent: SentText): SecretInPage | undefined {
    return this.secrets.leavingWith(sent) ?? this.#opener?.secretLeavingWith(sent);
  }

  tellsKeys(paused: PausedRequest): Promise<boolean> {
    return this.secrets.tellsKeys(paused, async () => (await this.#news.begunWith(paused))?.documentURL ?? this.address);
  }

  /** Whether another site learns by it which letters stand in the page since somebody has done something there. */
  async tellsLetters(paused: PausedRequest): Promise<boolean> {
    const mayTell = paused.resourceType !== "Document" && !this.areOfLoadingPage && this.areForOthers(paused.request.url);
    return mayTell && this.files.tellLetters(paused, await this.#news.begunWith(paused));
  }

  /** `canHold`: those that can be held don't count. */
  hasSocket(canHold: boolean): boolean {
    return canHold ? this.#sockets.areOfOtherKind : this.#sockets.areThere;
  }

  /** What it shows is kept nowhere else. */
  hasOnlyCopy(): Promise<boolean> {
    return this.#onlyCopy.isIn(this.#page.session);
  }

  isFreeMessage(message: SentMessage, holdsLoading: boolean): boolean {
    return this.#free.includeMessage(message, holdsLoading);
  }

  /** As it is judged. */
  describeMessage({ method, url, body }: Pick<HeldRequest, "method" | "url" | "body">): Omit<HeldRequest, "id" | "wasRefused"> {
    return { method, url, body: middleCut(body, { head: halfBody, tail: halfBody }), cause: "script", page: this.address, isArriving: this.areOfLoadingPage || this.secrets.wereTaken };
  }

  describeOpening(url: string): Omit<HeldRequest, "id" | "wasRefused"> {
    return { method: "GET", url, body: "", cause: "script", page: this.address };
  }

  /** Nobody has done anything in the page yet. */
  get areOfLoadingPage(): boolean {
    return this.#free.includePage;
  }

  get loadsForPress(): boolean {
    return this.#loadsForPress || (this.areOfLoadingPage && setAside.unseenAt(this.address).length > 0);
  }

  /** To be called for what a press has made a page open: in a window of its own, the press goes on. */
  noteOpened({ resourceType }: PausedRequest): void {
    if (resourceType === "Document" && this.#opener && !this.#openings.hasArrived) this.#loadsForPress = true;
  }

  /** `listener` is called as soon as the page may turn into another one. */
  onNextPage(listener: () => void): void {
    this.#beforeNextPage = listener;
  }

  areForOthers(url: string): boolean {
    return publicSite(url) !== publicSite(this.address);
  }

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    this.origins.hear(session);
    this.#onlyCopy.hear(session);
    this.leftInAddress.hear(session);
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.reloading.noteArrived();
      this.#headers.forget();
      this.secrets.forgetSoon();
    });
    session.on("Network.requestWillBeSent", ({ type, request, frameId }) => {
      if (this.areOfLoadingPage) this.#headers.noteUsual(request.headers);
      if (type === "Document" && this.#free.isPage(frameId)) this.reloading.noteAsked(request.method);
    });
    // In the owner's own browser, nothing may be laid into pages that nobody has pressed.
    if (session === this.#page.session && !this.#page.isOwners) this.#windowName.hear(session);
    this.cookies.hear(session);
    this.#madeUp.hear(session);
    this.causes.hear(session);
    this.#openings.hear(session, () => this.areOfLoadingPage);
    this.files.hear(session);
    this.#created.hear(session);
    this.secrets.hear(session);
    this.#news.hear(session, this.#free.pageLoaderId);
    this.#free.hear(session);
    this.#frames.hear(session);
    this.#sockets.hear(session);
  }

  follow(opener: PageRequests): void {
    this.#opener = opener;
    this.#began.follow(opener.#began);
  }

  /** To be called before anybody clicks or types in the page. */
  endLoading(): void {
    this.wereOpenedAnew = false;
    const address = this.#page.addressOf();
    this.reloading.begin(address);
    this.leftInAddress.begin(address);
    this.#loadsForPress = false;
    this.#openings.endLoading();
    this.#free.endLoading();
    this.#frames.forget();
    this.#news.forgetNavigations();
    this.#created.forget();
  }

  /** To be called before he opens an address or goes back himself. */
  noteOwnersOpening(): void {
    this.#openings.noteOwners();
  }

  /** To be called before a press. `isAfterAnother`: something may still come of the last one. */
  beginPress(isAfterAnother: boolean): void {
    const { session } = this.#page;
    if (!session) return;
    void this.cookies.beginPress(session, this.address, isAfterAnother);
    void this.#windowName.beginPress(isAfterAnother);
    this.#frames.begin();
  }

  /** To be called before the studio itself opens another address here, or goes back (""): that isn't sent by the page. */
  expectLeaving(url: string): void {
    this.#openings.expect(url);
  }

  /** The site that leads on to another one as its page opens by itself, where that may be a deed; "" for none. Somebody who is there sees it, and can be asked. */
  leadingAwayUnasked(paused: PausedRequest): string {
    const isPage = paused.resourceType === "Document" && this.#free.isPage(paused.frameId);
    const from = this.#waysOn.redirectedFrom(paused) ?? this.address;
    const isOther = from.startsWith("http") && publicSite(from) !== publicSite(paused.request.url);
    return this.wereOpenedAnew && isPage && isOther && !isPlainWayOn(paused.request.url, from, true) ? from : "";
  }

  /** To be called for what is let go. */
  letGo(paused: PausedRequest): void {
    this.#waysOn.note(paused, paused.resourceType === "Document" && this.#free.isPage(paused.frameId));
    // Others come from the page itself.
    if (paused.resourceType === "Document" && paused.request.url.startsWith("http")) {
      if (this.#free.isPage(paused.frameId)) {
        this.#free.follow(paused);
        this.#beforeNextPage();
      } else if (!this.areOfLoadingPage) this.#frames.add(paused);
    }
    this.secrets.noteSent(paused);
  }

  /** To be called for what somebody has judged. */
  async noteAllowed(paused: PausedRequest, isByItself: boolean): Promise<void> {
    if (isByItself) this.#free.noteOwn(paused.request, (await this.#news.begunWith(paused))?.chain);
    else this.#created.note(paused, this.#page.session);
  }

  /** See `RequestNews`. */
  meantBy(paused: JudgedRequest): Promise<JudgedRequest> {
    return this.#news.meantBy(paused);
  }

  /** Whether it comes of something else than the press. `isAnswered`: the page has answered to that. */
  async isByItself(paused: JudgedRequest, isAnswered: boolean): Promise<boolean> {
    const isPlanned = paused.resourceType === "Document" && this.#openings.arePlanned(paused.request.url);
    const isOfPress = this.#frames.haveSent(paused, await this.#news.begunWith(paused));
    return !isPlanned && this.causes.areOther(paused, isAnswered && !isOfPress);
  }

  /** Whether a page that loads may pass on by this what only its scripts can read. What its scripts always ask for says nothing. */
  async mayTellKept(paused: JudgedRequest): Promise<boolean> {
    const { request, resourceType } = paused;
    if (request.method !== "GET") return true;
    const begun = await this.#news.begunWith(paused);
    const isFile = hasFileName(request.url) && !URL.parse(request.url)?.search;
    // While a page is being read, its scripts' pictures seem to be its own.
    return resourceType !== "Document" && begun !== undefined && !isFile && !this.#free.haveSentLike(request, begun.chain);
  }

  async isFree(paused: JudgedRequest, { isByItself, holdsLoading, accounts, isJudged, isUnderWay }: PressState): Promise<boolean> {
    // Data and the like never leave.
    if (!paused.request.url.startsWith("http")) return true;
    const begun = await this.#news.begunWith(paused);
    if (madeUpReferrer(paused, begun)) return false;
    if (this.usual.include(paused.request, begun)) return true;
    // The studio only opens addresses. By a form, the page itself may send something there meanwhile.
    const isExpected = paused.request.method === "GET" && this.#openings.areExpected(paused.request.url);
    // A page can go back by itself, too, and so can the owner, who does it while nobody else is at work there.
    const isByStep = this.#news.isFromHistory(paused) && (isUnderWay || this.#openings.areExpected(""));
    if (isByStep && this.#madeUp.include(paused.request.url)) return false;
    const leadsElsewhere = isJudged && !isExpected && this.#waysOn.leadElsewhere(paused, this.address);
    const source = { address: this.address, originsBefore: this.origins.left, begun, redirectedFrom: this.#waysOn.redirectedFrom(paused), isByItself, holdsLoading, leadsElsewhere };
    const mayBeOwners = this.#page.isOwners === true && paused.resourceType === "Document" && begun?.isByScript === false && this.#free.isPage(paused.frameId);
    const areByOwner = () => this.#openings.areByOwner(paused, () => this.#began.navigation(paused));
    // What he opens from a page that nobody has touched looks like its own way on.
    if (mayBeOwners && this.areOfLoadingPage && !isExpected && (await areByOwner())) return true;
    if (this.#free.include(paused, source)) return !(await this.#actsAsOwner(paused, begun)) && (this.areOfLoadingPage || !(await this.files.include(paused, begun, { isByItself, accounts })));
    if (begun && this.#frames.haveSent(paused, begun)) return this.#frames.workForThemselves(paused, begun, accounts);
    if (paused.resourceType === "Ping") return this.#free.includeCounter(paused) && (await this.#began.request(paused, begun)) === "counter" && !(await this.files.mayHoldTexts(paused, begun, accounts));
    if (paused.resourceType !== "Document" || begun?.isByScript !== false) return false;
    if (isExpected || this.#openings.isTriedAgain(paused.request)) return true;
    if (mayBeOwners) return areByOwner();
    // A page may have made up the address to which the way back leads, and its site leads on from there.
    const isLedElsewhere = source.redirectedFrom !== undefined && publicSite(source.redirectedFrom) !== publicSite(paused.request.url);
    return this.#openings.areExpected("") && !isLedElsewhere && !(await this.#began.navigation(paused));
  }

  /** Whether it could pass on what somebody has written there, by the address that its page has got since. */
  tellsNewAddress(paused: PausedRequest): boolean {
    // Whoever sends a form may be led back there.
    const isForm = paused.resourceType === "Document" && paused.request.method !== "GET";
    return !isForm && this.files.wereWritten && this.#madeUp.areNamedBy(paused);
  }

  /** See `TellingFiles`. */
  async tellsNothing(paused: PausedRequest): Promise<boolean> {
    return this.files.tellNothing(paused, await this.#news.begunWith(paused));
  }

  async describe(paused: JudgedRequest): Promise<Omit<HeldRequest, "id" | "wasRefused">> {
    const { request } = paused;
    const followsSuccess = this.#created.followsAnother(paused);
    const begun = await this.#news.begunWith(paused);
    const cause = await this.#began.request(paused, begun);
    const body = middleCut(bodyOf(request), { head: halfBody, tail: halfBody });
    const sent = { ...request, body: bodyOf(request) };
    const createdIds = await this.#created.namedIn(sent, this.address);
    const isArriving = this.secrets.wereTaken || this.#free.comeOfUntouched(begun, paused.isBySiteWorker);
    const signsIn = this.secrets.goHomeWith(request);
    return { method: request.method, url: request.url, headers: this.#headers.read(paused, begun), body, cause, page: this.address, createdIds, followsSuccess, isArriving, signsIn };
  }

  /** A window that has just been opened shows nothing yet. */
  get address(): string {
    const address = this.#page.addressOf();
    return address.startsWith("http") || !this.#opener ? address : this.#opener.address;
  }

  /** A page may write to another site as soon as it opens, which takes that for the owner's own wish if it knows him by his cookies. */
  async #actsAsOwner({ request: { method, url }, resourceType }: PausedRequest, begun: BegunRequest | undefined): Promise<boolean> {
    const mayAct = !isAsking(method) && resourceType !== "Ping";
    const from = (resourceType !== "Document" && begun?.documentURL) || this.address;
    return mayAct && publicSite(from) !== publicSite(url) && (await this.#ownersCookies.goToOthers(url)) === true;
  }
}
