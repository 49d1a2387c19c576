import { setNewest } from "#common/keep-newest.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { publicSite } from "#common/net/public-site.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { OpenSockets } from "../../browser/open-sockets.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { PausedRequest } from "../../browser/request-gate.ts";
import type { SentMessage } from "../../browser/socket-gate.ts";
import { RequestCauses } from "./causes/request-causes.ts";
import { CreatedRecords } from "./created-records.ts";
import { hasFileName } from "./free/fetched-files.ts";
import { FileAddresses } from "./free/file-addresses.ts";
import { FreeRequests, type JudgedRequest } from "./free/free-requests.ts";
import { OwnersCookies } from "./free/owners-cookies.ts";
import { mayBeOrder, namesSomebody } from "./free/told-by-file.ts";
import { isAsking } from "./free/told-on-opening.ts";
import { LeftInAddress } from "./kept/left-in-address.ts";
import { OnlyCopy } from "./kept/only-copy.ts";
import { ScriptCookies } from "./kept/script-cookies.ts";
import { WindowName } from "./kept/window-name.ts";
import { PageOpenings } from "./page-openings.ts";
import { PageReload } from "./page-reload.ts";
import { refusedDeeds } from "./refused-deeds.ts";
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
}

/** What is known of the step that has opened a page. */
interface Opening {
  /** The sites that know the owner. */
  accounts: ReadonlySet<string>;
  holdsLoading: boolean;
}

const halfBody = 10_000;
const mostLetGo = 500;

/** What one page sends, how it came about, and whether anybody has to judge it. */
export class PageRequests {
  readonly secrets: SecretsInPage;
  readonly causes: RequestCauses;
  readonly reloading: PageReload;
  readonly #page: DrivenPage;
  readonly #news = new RequestNews();
  readonly #free = new FreeRequests();
  readonly #sockets = new OpenSockets();
  readonly #headers = new ToldByHeaders();
  readonly #addresses = new FileAddresses();
  readonly #ownersCookies: OwnersCookies;
  readonly #openings = new PageOpenings();
  readonly #created = new CreatedRecords();
  readonly cookies = new ScriptCookies(({ name, value }) => setAside.note(this.address, { place: placeOfCookie(name), value }, true));
  readonly #windowName = new WindowName((value) => setAside.note(this.address, { place: "the window's name", value }, true));
  readonly leftInAddress = new LeftInAddress();
  readonly #onlyCopy = new OnlyCopy();
  #origins = new Set<string>();
  /** Those of the page before, which may still send something. */
  #originsBefore: ReadonlySet<string> = new Set();
  /** By request, where it went last: a redirect goes on under the same number. */
  readonly #letGo = new Map<string, string>();
  #opener: PageRequests | undefined;
  /** What it tells while it loads may be what a press has meant. */
  #loadsForPress = false;
  #beforeNextPage = () => {};

  constructor(page: DrivenPage, onSecretsGone: () => void) {
    this.#page = page;
    this.#ownersCookies = new OwnersCookies(page);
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
    return mayTell && this.#addresses.tellLetters(paused, await this.#news.begunWith(paused));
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

  /** Whether the page or one of its frames comes from there. */
  areOfOrigin(origin: string): boolean {
    return this.#origins.has(origin);
  }

  areOfSite(site: string): boolean {
    return [...this.#origins].some((origin) => publicSite(origin) === site);
  }

  areForOthers(url: string): boolean {
    return publicSite(url) !== publicSite(this.address);
  }

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    this.#onlyCopy.hear(session);
    this.leftInAddress.hear(session);
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) {
        [this.#originsBefore, this.#origins] = [this.#origins, new Set()];
        this.reloading.noteArrived();
        this.#headers.forget();
        this.secrets.forgetSoon();
      }
      this.#origins.add(frame.securityOrigin);
    });
    session.on("Network.requestWillBeSent", ({ type, request, frameId }) => {
      if (this.areOfLoadingPage) this.#headers.noteUsual(request.headers);
      if (type !== "Document") return;
      this.#origins.add(URL.parse(request.url)?.origin ?? "");
      if (this.#free.isPage(frameId)) this.reloading.noteAsked(request.method);
    });
    // In the owner's own browser, nothing may be laid into pages that nobody has pressed.
    if (session === this.#page.session && !this.#page.isOwners) this.#windowName.hear(session);
    this.cookies.hear(session);
    this.causes.hear(session);
    this.#openings.hear(session, () => this.areOfLoadingPage);
    this.#addresses.hear(session);
    this.#created.hear(session);
    this.secrets.hear(session);
    this.#news.hear(session, this.#free.pageLoaderId);
    this.#free.hear(session);
    this.#sockets.hear(session);
  }

  follow(opener: PageRequests): void {
    this.#opener = opener;
  }

  /** To be called before anybody clicks or types in the page. */
  endLoading(): void {
    const address = this.#page.addressOf();
    this.reloading.begin(address);
    this.leftInAddress.begin(address);
    this.#loadsForPress = false;
    this.#openings.endLoading();
    this.#free.endLoading();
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
  }

  /** To be called before the studio itself opens another address here, or goes back (""): that isn't sent by the page. */
  expectLeaving(url: string): void {
    this.#openings.expect(url);
  }

  /** To be called for what is let go. */
  letGo(paused: PausedRequest): void {
    setNewest(this.#letGo, paused.networkId || paused.requestId, paused.request.url, mostLetGo);
    if (paused.resourceType === "Document") {
      this.#free.follow(paused);
      // Others come from the page itself.
      if (this.#free.isPage(paused.frameId) && paused.request.url.startsWith("http")) this.#beforeNextPage();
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
    return !isPlanned && this.causes.areOther(paused, isAnswered);
  }

  /** Whether a page that loads may pass on by this what only its scripts can read. What its scripts always ask for says nothing. */
  async mayTellKept(paused: JudgedRequest): Promise<boolean> {
    const { request, resourceType } = paused;
    if (request.method !== "GET") return true;
    const begun = await this.#news.begunWith(paused);
    const isFile = hasFileName(request.url) && !URL.parse(request.url)?.search;
    return resourceType !== "Document" && begun?.isByScript === true && !isFile && !this.#free.haveSentLike(request, begun.chain);
  }

  /** Whether the page does something in the owner's name as it opens because of a step. `accounts`: the sites that know him. */
  async actsOnOpening(paused: JudgedRequest, { accounts, holdsLoading }: Opening): Promise<boolean> {
    const { request, resourceType, frameId } = paused;
    const isPageItself = resourceType === "Document" && this.#free.isPage(frameId);
    const mayAct = !isAsking(request.method) || (holdsLoading && resourceType === "Image");
    if (!mayAct || isPageItself || !this.areOfStepsOpening) return false;
    const begun = resourceType === "Document" ? undefined : await this.#news.begunWith(paused);
    const from = begun?.documentURL || this.address;
    if (isAsking(request.method) && !this.#free.includeOddPicture(paused, begun, [this.address, from])) return false;
    return this.#ownersCookies.goWith({ request, from, page: this.address, accounts });
  }

  /** The same for a message that it sends through a socket. */
  async saysOnOpening({ url, body }: SentMessage, accounts: ReadonlySet<string>): Promise<boolean> {
    const request = { method: "SEND", url: url.replace(/^ws/, "http"), headers: {}, postData: body };
    return this.#ownersCookies.goWith({ request, from: this.address, page: this.address, accounts });
  }

  /** A step has opened it, and nobody has done anything there yet. */
  get areOfStepsOpening(): boolean {
    return this.areOfLoadingPage && !this.#openings.isOwners;
  }

  async isFree(paused: JudgedRequest, { isByItself, holdsLoading }: PressState): Promise<boolean> {
    // Data and the like never leave.
    if (!paused.request.url.startsWith("http")) return true;
    const begun = await this.#news.begunWith(paused);
    if (madeUpReferrer(paused, begun)) return false;
    const source = { address: this.address, originsBefore: this.#originsBefore, begun, redirectedFrom: this.#redirectedFrom(paused), isByItself, holdsLoading };
    const mayBeOwners = this.#page.isOwners === true && paused.resourceType === "Document" && begun?.isByScript === false && this.#free.isPage(paused.frameId);
    const areByOwner = () => this.#openings.areByOwner(paused, () => this.#reasonFor(paused));
    const isExpected = this.#openings.areExpected(paused.request.url);
    // What he opens from a page that nobody has touched looks like its own way on.
    if (mayBeOwners && this.areOfLoadingPage && !isExpected && (await areByOwner())) return true;
    if (this.#free.include(paused, source)) return !(await this.#actsAsOwner(paused, begun)) && (this.areOfLoadingPage || !(await this.#tellsByFile(paused, begun, isByItself)));
    if (paused.resourceType === "Ping") return this.#free.includeCounter(paused) && (await this.#causeOfOther(paused, begun)) === "counter";
    if (paused.resourceType !== "Document" || begun?.isByScript !== false) return false;
    if (isExpected || this.#openings.isTriedAgain(paused.request)) return true;
    if (mayBeOwners) return areByOwner();
    return this.#openings.areExpected("") && !(await this.#reasonFor(paused));
  }

  /** To be called where the agent or the owner has written something. Any page of the site may have got it since. */
  noteWriting(): void {
    this.#addresses.noteWriting(this.#origins);
  }

  /**
   * Whether a request to another site says nothing that the page itself has put there. What apps on this computer send to others, they could have kept
   * back until they loaded anew.
   */
  async tellsNothing(paused: PausedRequest): Promise<boolean> {
    if (!this.#addresses.areAll(paused) && !isLocalServerUrl(this.address)) return true;
    return this.#addresses.isGiven(paused.request.url, await this.#news.begunWith(paused), [...this.#origins]);
  }

  async describe(paused: JudgedRequest): Promise<Omit<HeldRequest, "id" | "wasRefused">> {
    const { request, resourceType } = paused;
    const followsSuccess = this.#created.followsAnother(paused);
    const begun = await this.#news.begunWith(paused);
    const cause = resourceType === "Document" ? await this.#causeOfDocument(paused, begun) : await this.#causeOfOther(paused, begun);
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

  #redirectedFrom({ redirectedRequestId, networkId }: PausedRequest): string | undefined {
    return redirectedRequestId && this.#letGo.get(networkId || redirectedRequestId);
  }

  #reasonFor({ request: { url } }: PausedRequest): ReturnType<RequestNews["reasonFor"]> {
    return this.#news.reasonFor(url, this.#opener ? this.#opener.#news : undefined);
  }

  async #causeOfDocument(paused: PausedRequest, begun: BegunRequest | undefined): Promise<HeldRequest["cause"]> {
    if (paused.request.method === "GET" && (paused.redirectedRequestId || this.#free.includePage)) return "redirect";
    // Scripts can press links, too.
    if (begun?.isByScript !== false) return "script";
    const { method, url } = paused.request;
    const reason = await this.#reasonFor(paused);
    if (reason === "anchorClick") return "link";
    if (reason === "newWindow") return method === "GET" && this.#opener && (await this.#opener.#page.hasLink(url)) ? "link" : "form";
    return reason?.startsWith("formSubmission") ? "form" : "script";
  }

  /** A page may write to another site as soon as it opens, which takes that for the owner's own wish if it knows him by his cookies. */
  async #actsAsOwner({ request: { method, url }, resourceType }: PausedRequest, begun: BegunRequest | undefined): Promise<boolean> {
    const mayAct = !isAsking(method) && resourceType !== "Ping";
    const from = (resourceType !== "Document" && begun?.documentURL) || this.address;
    return mayAct && publicSite(from) !== publicSite(url) && (await this.#ownersCookies.goToOthers(url)) === true;
  }

  /** Whether a press has a page ask for a file only so that a site hears something by its address. */
  async #tellsByFile(paused: PausedRequest, begun: BegunRequest | undefined, isByItself: boolean): Promise<boolean> {
    const { request: { url } } = paused;
    if (await this.#addresses.mayHoldTexts(paused, begun, [...this.#origins])) return true;
    if (isByItself || paused.redirectedRequestId || begun?.isByScript !== true || !this.#addresses.areAll(paused) || this.#free.haveSentLike(paused.request, begun.chain)) return false;
    if (![this.address, begun.documentURL].map(publicSite).includes(publicSite(url))) return namesSomebody(url);
    // What was refused may be tried again by an address that has only counted so far.
    const wasRefused = refusedDeeds.areOf((site) => this.areOfSite(site));
    return (wasRefused || !this.#free.areFilesFrom(url)) && mayBeOrder(url, { isShown: () => this.#page.hasPicture(url), isUsual: (part) => this.#free.haveFilesNamed(part) });
  }

  /** Where it doesn't learn whose it is, a beacon can only count. */
  async #causeOfOther({ request: { url }, resourceType }: PausedRequest, begun: BegunRequest | undefined): Promise<HeldRequest["cause"]> {
    // Of a page that is left, the browser may not tell any more which it is.
    const isOwn = [this.address, begun?.documentURL ?? "", ...this.#origins, ...(begun ? [] : this.#originsBefore)].map(publicSite).includes(publicSite(url));
    if (resourceType !== "Ping" || isOwn) return "script";
    return (await this.#ownersCookies.goToOthers(url)) === false ? "counter" : "script";
  }
}
