import type { Protocol } from "devtools-protocol";
import { keepNewest, setNewest } from "#common/keep-newest.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { publicSite } from "#common/net/public-site.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { OpenSockets } from "../../browser/open-sockets.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { PausedRequest } from "../../browser/request-gate.ts";
import type { SentMessage } from "../../browser/socket-gate.ts";
import { FollowedCalls } from "./causes/followed-calls.ts";
import { PageListeners } from "./causes/page-listeners.ts";
import { CreatedRecords } from "./created-records.ts";
import { hasFileName } from "./free/fetched-files.ts";
import { FreeRequests, type JudgedRequest } from "./free/free-requests.ts";
import { SiteAnswers } from "./free/site-answers.ts";
import { isAsking, isInOwnersName } from "./free/told-on-opening.ts";
import { LeftInAddress } from "./kept/left-in-address.ts";
import { OnlyCopy } from "./kept/only-copy.ts";
import { ScriptCookies } from "./kept/script-cookies.ts";
import { WindowName } from "./kept/window-name.ts";
import { PageReload } from "./page-reload.ts";
import { bodyOf } from "./request-body.ts";
import { nameOf, RequestNews, type BegunRequest } from "./request-news.ts";
import { SecretsInPage, type SecretInPage } from "./secrets-in-page.ts";
import { placeOfCookie, setAside } from "./set-aside.ts";
import { tellingHeaders } from "./telling-headers.ts";
import type { SentText } from "./typed-texts.ts";

export interface DrivenPage {
  session?: DevToolsSession;
  /** The address that it shows. */
  addressOf(): string;
  /** Whether a link to this address stands in it. */
  hasLink(address: string): Promise<boolean>;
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

/** The files that a page shows or runs: their addresses can tell something by the way. */
const fileTypes = new Set<string>(["Image", "Font", "Media", "Stylesheet", "Script", "Other"]);
const halfBody = 10_000;
const mostLetGo = 500;
const mostSites = 500;

/** The sites of pages in which somebody has written something. */
const writtenAt = new Set<string>();

/** What one page sends, how it came about, and whether anybody has to judge it. */
export class PageRequests {
  readonly secrets: SecretsInPage;
  /** What has led to them. */
  readonly calls = new FollowedCalls();
  readonly listeners: PageListeners;
  readonly reloading: PageReload;
  readonly #page: DrivenPage;
  readonly #news = new RequestNews();
  readonly #free = new FreeRequests();
  readonly #sockets = new OpenSockets();
  readonly #answers = new SiteAnswers();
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
  /** Where the studio itself sends the page: "" for somewhere in its history. On a busy computer, two may be on their way. */
  readonly #expected = new Set<string>();
  /** The number of that request. */
  #openedByOwner = "none";
  #hasArrived = false;
  /** The owner himself has opened what the page shows. */
  #isOwnersOpening = false;
  /** What it tells while it loads may be what a press has meant. */
  #loadsForPress = false;
  #beforeNextPage = () => {};
  /** Where it goes after a time, planned since somebody did something there. No code tells of that when the time has come. */
  readonly #planned = new Set<string>();
  /** What its scripts have set while it loaded, such as the version of an app: that says nothing of a press. */
  readonly #usualHeaders = new Set<string>();
  /** What couldn't be reached: the browser shows a page of its own instead, and tries again by itself. */
  #unreachable = "";

  constructor(page: DrivenPage, onSecretsGone: () => void) {
    this.#page = page;
    this.listeners = new PageListeners(page.session);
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
    if (resourceType === "Document" && this.#opener && !this.#hasArrived) this.#loadsForPress = true;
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
        // Many a page begins empty.
        this.#hasArrived = frame.url.startsWith("http");
        this.reloading.noteArrived();
        this.#planned.clear();
        this.listeners.forget();
        this.#usualHeaders.clear();
        this.#unreachable = nameOf(frame.unreachableUrl ?? "");
        this.secrets.forgetSoon();
      }
      this.#origins.add(frame.securityOrigin);
    });
    session.on("Page.frameScheduledNavigation", ({ url }) => {
      if (!this.areOfLoadingPage) this.#planned.add(nameOf(url));
    });
    session.on("Network.requestWillBeSent", ({ type, request, frameId }) => {
      if (this.areOfLoadingPage) for (const header of tellingHeaders(request.headers).split("\n")) this.#usualHeaders.add(header);
      if (type !== "Document") return;
      this.#origins.add(URL.parse(request.url)?.origin ?? "");
      if (this.#free.isPage(frameId)) this.reloading.noteAsked(request.method);
    });
    // In the owner's own browser, nothing may be laid into pages that nobody has pressed.
    if (session === this.#page.session && !this.#page.isOwners) this.#windowName.hear(session);
    this.cookies.hear(session);
    this.calls.hear(session);
    this.#answers.hear(session);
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
    this.#isOwnersOpening = false;
    this.#free.endLoading();
    this.#news.forgetNavigations();
    this.#created.forget();
    if (this.#hasArrived) this.#expected.clear();
  }

  /** To be called before he opens an address or goes back himself. */
  noteOwnersOpening(): void {
    this.#isOwnersOpening = true;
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
    if (this.#hasArrived) this.#expected.clear();
    this.#hasArrived = false;
    this.#expected.add(nameOf(url));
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

  /** See `FollowedCalls`. */
  async isByItself(paused: JudgedRequest, isAnswered: boolean): Promise<boolean> {
    if (paused.resourceType === "Document" && this.#planned.has(nameOf(paused.request.url))) return false;
    return this.calls.isByItself((await this.#news.begunWith(paused))?.chain, isAnswered);
  }

  /** Whether a page that loads may pass on by this what only its scripts can read. What its scripts always ask for says nothing. */
  async mayTellKept(paused: JudgedRequest): Promise<boolean> {
    const { request, resourceType } = paused;
    if (request.method !== "GET") return true;
    const begun = await this.#news.begunWith(paused);
    const isFile = hasFileName(request.url) && !URL.parse(request.url)?.search;
    return resourceType !== "Document" && begun?.isByScript === true && !isFile && !this.#free.haveSentLike(request, begun.chain);
  }

  /** See `FollowedCalls`. */
  async wasBegunBefore(paused: JudgedRequest): Promise<boolean> {
    return this.calls.wasBegunBefore((await this.#news.begunWith(paused))?.chain);
  }

  /** See `PageListeners`. */
  async wasLeftToNextPress(paused: JudgedRequest): Promise<boolean> {
    return this.listeners.haveBegun((await this.#news.begunWith(paused))?.chain?.begunBy);
  }

  /** Equal for what the same code has begun; "" where nobody knows. */
  async wayTo(paused: JudgedRequest): Promise<string> {
    const chain = (await this.#news.begunWith(paused))?.chain;
    return chain ? [chain.sender, chain.root, ...chain.timed].join(" ") : "";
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
    return this.#isInOwnersName(request, from, accounts);
  }

  /** The same for a message that it sends through a socket. */
  async saysOnOpening({ url, body }: SentMessage, accounts: ReadonlySet<string>): Promise<boolean> {
    const request = { method: "SEND", url: url.replace(/^ws/, "http"), headers: {}, postData: body };
    return this.#isInOwnersName(request, this.address, accounts);
  }

  /** A step has opened it, and nobody has done anything there yet. */
  get areOfStepsOpening(): boolean {
    return this.areOfLoadingPage && !this.#isOwnersOpening;
  }

  async #isInOwnersName(request: Parameters<typeof isInOwnersName>[0]["request"], from: string, accounts: ReadonlySet<string>): Promise<boolean> {
    const { cookies = [] } = (await this.#cookiesOf(request.url)) ?? {};
    return isInOwnersName({ request, from, page: this.address, cookies, accounts, isInOwnersBrowser: this.#page.isOwners ?? false });
  }

  async isFree(paused: JudgedRequest, { isByItself, holdsLoading }: PressState): Promise<boolean> {
    // Data and the like never leave.
    if (!paused.request.url.startsWith("http")) return true;
    const begun = await this.#news.begunWith(paused);
    if (madeUpReferrer(paused, begun)) return false;
    const source = { address: this.address, originsBefore: this.#originsBefore, begun, redirectedFrom: this.#redirectedFrom(paused), isByItself, holdsLoading };
    const mayBeOwners = this.#page.isOwners === true && paused.resourceType === "Document" && begun?.isByScript === false && this.#free.isPage(paused.frameId);
    const name = nameOf(paused.request.url);
    // What he opens from a page that nobody has touched looks like its own way on.
    if (mayBeOwners && this.areOfLoadingPage && !this.#expected.has(name) && (await this.#isOpenedByOwner(paused))) return true;
    if (this.#free.include(paused, source)) return !(await this.#actsAsOwner(paused, begun)) && !(await this.#mayHoldTexts(paused));
    if (paused.resourceType === "Ping") return this.#free.includeCounter(paused) && (await this.#causeOfOther(paused, begun)) === "counter";
    if (paused.resourceType !== "Document" || begun?.isByScript !== false) return false;
    if (paused.request.method === "GET" && name === this.#unreachable) return true;
    if (this.#expected.has(name)) return true;
    if (mayBeOwners) return this.#isOpenedByOwner(paused);
    return this.#expected.has("") && !(await this.#reasonFor(paused));
  }

  /** To be called where the agent or the owner has written something. Any page of the site may have got it since. */
  noteWriting(): void {
    for (const origin of this.#origins) writtenAt.add(publicSite(origin));
    keepNewest(writtenAt, mostSites);
  }

  /** Whether the address of a picture or another file may hold what somebody has written in the page, and hasn't sent: its own site isn't to know that either. */
  async #mayHoldTexts(paused: PausedRequest): Promise<boolean> {
    const { resourceType, request: { url } } = paused;
    const isFile = resourceType !== "Document" && (fileTypes.has(resourceType) || hasFileName(url));
    return isFile && !this.areOfLoadingPage && [...this.#origins].some((origin) => writtenAt.has(publicSite(origin))) && !(await this.#isAddressGiven(paused));
  }

  /**
   * Whether a request to another site says nothing that the page itself has put there. What apps on this computer send to others, they could have kept
   * back until they loaded anew.
   */
  async tellsNothing(paused: PausedRequest): Promise<boolean> {
    return (!fileTypes.has(paused.resourceType) && !isLocalServerUrl(this.address)) || this.#isAddressGiven(paused);
  }

  async #isAddressGiven(paused: PausedRequest): Promise<boolean> {
    // The browser asks every site for it, sometimes late.
    if ([...this.#origins].some((origin) => paused.request.url === `${origin}/favicon.ico`)) return true;
    return (await this.#news.begunWith(paused))?.isByParser === true || this.#answers.give(paused.request.url);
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
    return { method: request.method, url: request.url, headers: this.#headersOf(paused, begun), body, cause, page: this.address, createdIds, followsSuccess, isArriving, signsIn };
  }

  #headersOf(paused: PausedRequest, begun: BegunRequest | undefined): string {
    const referrer = madeUpReferrer(paused, begun);
    const telling = tellingHeaders(paused.request.headers).split("\n").filter((header) => !this.#usualHeaders.has(header));
    return [...telling, referrer && `referer: ${referrer}`].filter(Boolean).join("\n");
  }

  /** A window that has just been opened shows nothing yet. */
  get address(): string {
    const address = this.#page.addressOf();
    return address.startsWith("http") || !this.#opener ? address : this.#opener.address;
  }

  #redirectedFrom({ redirectedRequestId, networkId }: PausedRequest): string | undefined {
    return redirectedRequestId && this.#letGo.get(networkId || redirectedRequestId);
  }

  /** In his own browser, no page gives a reason for what he opens himself. He may be led on from there. */
  async #isOpenedByOwner(paused: PausedRequest): Promise<boolean> {
    const { networkId = "", redirectedRequestId } = paused;
    if (redirectedRequestId) return networkId === this.#openedByOwner;
    if (await this.#reasonFor(paused)) return false;
    this.#openedByOwner = networkId;
    // It may be the agent who goes back.
    this.#isOwnersOpening = !this.#expected.has("");
    return true;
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
    return mayAct && publicSite(from) !== publicSite(url) && (await this.#learnsWhose(url)) === true;
  }

  /** Whether a site gets cookies with what another one sends there. The browser keeps all others from that. */
  async #learnsWhose(url: string): Promise<boolean | undefined> {
    return (await this.#cookiesOf(url))?.cookies.some(({ sameSite }) => sameSite === "None");
  }

  #cookiesOf(url: string): Promise<Protocol.Network.GetCookiesResponse | undefined> {
    return this.#page.session?.send("Network.getCookies", { urls: [url] }).catch(() => undefined) ?? Promise.resolve(undefined);
  }

  /** Where it doesn't learn whose it is, a beacon can only count. */
  async #causeOfOther({ request: { url }, resourceType }: PausedRequest, begun: BegunRequest | undefined): Promise<HeldRequest["cause"]> {
    // Of a page that is left, the browser may not tell any more which it is.
    const isOwn = [this.address, begun?.documentURL ?? "", ...this.#origins, ...(begun ? [] : this.#originsBefore)].map(publicSite).includes(publicSite(url));
    if (resourceType !== "Ping" || isOwn) return "script";
    return (await this.#learnsWhose(url)) === false ? "counter" : "script";
  }
}

/** A script may say that it asks from another page of its site: that can tell anything. */
function madeUpReferrer({ request: { headers }, resourceType }: PausedRequest, begun: BegunRequest | undefined): string {
  const [, referrer = ""] = Object.entries(headers).find(([name]) => name.toLowerCase() === "referer") ?? [];
  if (!referrer || !begun?.isByScript || (resourceType !== "XHR" && resourceType !== "Fetch")) return "";
  const { origin = "" } = URL.parse(begun.documentURL) ?? {};
  return [begun.documentURL.replace(/#.*/, ""), `${origin}/`].includes(referrer) ? "" : referrer;
}
