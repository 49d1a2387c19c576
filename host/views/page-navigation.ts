/*
 * Takes a page to addresses and through its history, and keeps one state of address, title,
 * loading and ways back and forward. A load goes through #goTo and #navigate to #outcomeOf, which
 * waits until #arrive or #settle has written down how a document came. The browser's events feed
 * that record: failures and HTTP errors are gathered by loader id first, and #arrive puts them
 * into words once the document is there. State changes go through #update, which tells of them
 * only when something differs.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { DockedViewState } from "#common/operations/docked-view-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { BrowserPage } from "../browser/browser-page.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import type { PageHands } from "../page-driver/page-hands.ts";
import { explainFailure, readPageAddress } from "./page-address.ts";
import type { LeavePage } from "./page-dialogs.ts";
import type { TellEvent } from "./view-event.ts";

/**
 * The message in load() speaks of a minute, so the two have to change together.
 */
const longestWaitMs = 60_000;

/** Where a page is and where it can go. */
export class PageNavigation {
  readonly #session: DevToolsSession;
  readonly #begun: Promise<void>;
  readonly #tell: TellEvent;
  #state: DockedViewState;
  /** What the browser said of documents that it could not load. */
  readonly #failures = new Map<string, string>();
  /** With which error a site has answered, of the same documents. */
  readonly #errors = new Map<string, number>();
  /** How the newest document came. */
  #arrival: { loaderId: string; outcome: Outcome } = { loaderId: "", outcome: { ok: true } };
  /** Those under way, by address. */
  readonly #loads = new Map<string, Promise<Outcome>>();
  /** The address of which the browser says now that it can't be opened; "" while a page is there. */
  #unreachable = "";
  /** Those that were then opened without https: nobody wants to go back there. */
  readonly #onlyTried = new Set<string>();
  /** Whoever waits for the next one. */
  readonly #expectant: (() => void)[] = [];

  constructor({ session, targetId: mainFrameId, begun, ended }: BrowserPage, hands: PageHands, url: string, tell: TellEvent) {
    this.#session = session;
    this.#begun = begun;
    this.#tell = tell;
    // Loading is true from the start, so the first stop is told as a change, while a start before
    // it is not.
    this.#state = { url, title: "", isLoading: true, canGoBack: false, canGoForward: false };
    // Address and title come from these reports alone; the navigation events below leave them as
    // they are.
    hands.onReport((report) => {
      if (report.type === "address") this.#update({ url: report.url });
      if (report.type === "title") this.#update({ title: report.title });
    });
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId !== mainFrameId) return;
      this.#setLoading(false);
      // Just after it arrives, a page may not stand in the history yet.
      void this.#readHistory();
    });
    session.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
      if (frameId === mainFrameId && navigationType !== "sameDocument") this.#setLoading(true);
    });
    // The request of a document has the loader id of that document as its id, which is how #arrive
    // finds the entry again.
    session.on("Network.loadingFailed", ({ type, requestId, errorText }) => {
      if (type === "Document") this.#failures.set(requestId, errorText);
    });
    session.on("Network.responseReceived", ({ type, requestId, response }) => {
      if (type === "Document" && response.status >= 400) this.#errors.set(requestId, response.status);
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#arrive(frame);
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url: newUrl }) => {
      if (frameId !== mainFrameId) return;
      this.#tell({ type: "did-navigate-in-page", url: newUrl });
      void this.#readHistory();
    });
    // No document follows a crash, so whoever waits in #outcomeOf is let go here and needn't sit
    // out the full minute.
    session.on("Inspector.targetCrashed", () => {
      const error = "The page crashed.";
      this.#setLoading(false);
      this.#settle("", { ok: false, error });
      this.#tell({ type: "did-fail-load", url: this.#state.url, error });
    });
    void ended.then(() => this.#settle("", { ok: false, error: "The page was closed." }));
  }

  get state(): DockedViewState {
    return this.#state;
  }

  /** Answers when the new document is there, not when all of it is loaded. */
  async load(text: string): Promise<Outcome> {
    const address = readPageAddress(text);
    if (!address.ok) return address;
    // Only the timer yields null, so a missing outcome means that time has run out. The load
    // itself goes on, and leaves #loads when it settles.
    const outcome = await Promise.race([this.#goTo(address.url), sleep(longestWaitMs, null, { ref: false })]);
    if (outcome) return outcome;
    this.#session.send("Page.stopLoading").catch(() => {});
    return { ok: false, error: "The site did not answer within a minute." };
  }

  async travel(step: "back" | "forward" | "reload" | "stop", leave: (go: LeavePage) => Promise<Outcome>): Promise<Outcome> {
    if (step === "stop") return this.#command(() => this.#session.send("Page.stopLoading"));
    // A failure becomes its reason as a string here, which the next line tells apart from a
    // history.
    const history = await this.#findHistory().catch(reasonOf);
    if (typeof history === "string") return { ok: false, error: history };
    // With three entries and the page at index 1, back takes index 0 and forward index 2. From
    // index 0, back looks up -1, finds undefined and ends in the error below.
    const entry = history.entries[history.currentIndex + { back: -1, reload: 0, forward: 1 }[step]];
    if (!entry) return { ok: false, error: `There is no page to go ${step} to.` };
    return leave((isGone) => this.#command(() => {
      // After a forced leave the page in front is the empty one, and a reload would only repeat
      // that. The entry was looked up before leaving, so its id still leads to the right page.
      if (step === "reload" && !isGone) return this.#session.send("Page.reload");
      return this.#session.send("Page.navigateToHistoryEntry", { entryId: entry.id });
    }));
  }

  /**
   * Success means that the browser took the command, not that a page has arrived.
   */
  async #command(send: () => Promise<unknown>): Promise<Outcome> {
    try {
      await send();
      return { ok: true };
    } catch (error) {
      return { ok: false, error: reasonOf(error) };
    }
  }

  async #goTo(url: string): Promise<Outcome> {
    // The earlier load of this address has to be read before the next line puts the new one in its
    // place.
    const load = this.#navigate(url, this.#loads.get(url));
    this.#loads.set(url, load);
    const outcome = await load;
    // A later load of the same address may have taken the entry by now, and has to stay there for
    // the one after it.
    if (this.#loads.get(url) === load) this.#loads.delete(url);
    return outcome;
  }

  /** `before`: the browser drops a second load of the same address, and goes on with that one. */
  async #navigate(url: string, before: Promise<Outcome> | undefined): Promise<Outcome> {
    // This comes before the first await, since the next arrival overwrites #unreachable.
    if (isWithoutHttps(url, this.#unreachable)) this.#onlyTried.add(this.#unreachable);
    try {
      await this.#begun;
      const { loaderId, errorText, isDownload } = await this.#session.send("Page.navigate", { url });
      if (isDownload) return { ok: false, error: "This address is a file. It is being downloaded, and the page stays as it was." };
      // Other errors go on to #outcomeOf: the browser shows its own error page for them, which
      // arrives with a loader id and is explained in #arrive.
      if (errorText === "net::ERR_ABORTED") return (await before) ?? { ok: false, error: explainFailure(url, errorText) };
      // Without a new document only the part behind "#" has changed.
      return loaderId ? await this.#outcomeOf(loaderId) : { ok: true };
    } catch (error) {
      return { ok: false, error: reasonOf(error) };
    }
  }

  async #outcomeOf(loaderId: string): Promise<Outcome> {
    // The document may arrive before the answer to Page.navigate does; waiting then would be for
    // an arrival that has already been.
    if (this.#arrival.loaderId !== loaderId) await new Promise<void>((resolve) => this.#expectant.push(resolve));
    const { loaderId: arrived, outcome } = this.#arrival;
    // If L1 was awaited and L1 came, its own outcome counts. An empty id stands for a crash or a
    // closed page, and that error is passed on. If L2 came, another document took the place of L1.
    return arrived === loaderId || !arrived ? outcome : { ok: false, error: explainFailure("", "ERR_ABORTED") };
  }

  /** Without a document, none will come any more. */
  #settle(loaderId: string, outcome: Outcome): void {
    this.#arrival = { loaderId, outcome };
    for (const settle of this.#expectant.splice(0)) settle();
  }

  #arrive({ loaderId, unreachableUrl }: Protocol.Page.Frame): void {
    const { url } = this.#state;
    this.#unreachable = unreachableUrl ?? "";
    if (unreachableUrl) {
      const error = explainFailure(unreachableUrl, this.#failures.get(loaderId) ?? "", this.#errors.get(loaderId));
      this.#settle(loaderId, { ok: false, error });
      this.#tell({ type: "did-fail-load", url: unreachableUrl, error });
    } else {
      this.#onlyTried.delete(url);
      this.#settle(loaderId, { ok: true });
      this.#tell({ type: "did-navigate", url });
    }
    // Both maps are emptied only after the failure has been explained from them.
    this.#failures.clear();
    this.#errors.clear();
    void this.#readHistory();
  }

  async #findHistory(): Promise<Protocol.Page.GetNavigationHistoryResponse> {
    const { entries, currentIndex } = await this.#session.send("Page.getNavigationHistory");
    const current = entries[currentIndex];
    // A tab begins with an empty page, which nobody has opened.
    const isOpened = ({ url }: Protocol.Page.NavigationEntry, at: number) => !this.#onlyTried.has(url) && (at > 0 || url !== "about:blank");
    // The current entry stays whatever its address, so the index below is always found. Take an
    // empty first page, an https address that was only tried, and the current http page at index
    // 2: one entry is left, at index 0, and there is no way back.
    const known = entries.filter((entry, at) => entry === current || isOpened(entry, at));
    return { entries: known, currentIndex: known.findIndex((entry) => entry === current) };
  }

  async #readHistory(): Promise<void> {
    // When the history can't be read, the last known ways back and forward stay.
    const history = await this.#findHistory().catch(() => null);
    if (!history) return;
    const { currentIndex, entries } = history;
    this.#update({ canGoBack: currentIndex > 0, canGoForward: currentIndex < entries.length - 1 });
  }

  #setLoading(isLoading: boolean): void {
    if (this.#state.isLoading === isLoading) return;
    this.#update({ isLoading });
    this.#tell({ type: isLoading ? "did-start-loading" : "did-stop-loading" });
  }

  #update(change: Partial<DockedViewState>): void {
    const hasChanged = Object.entries(change).some(([name, value]) => this.#state[name as keyof DockedViewState] !== value);
    if (!hasChanged) return;
    // A new object takes the place of the old one, so a state that was handed out earlier doesn't
    // change afterwards.
    this.#state = { ...this.#state, ...change };
    this.#tell({ type: "state", state: this.#state });
  }
}

function isWithoutHttps(url: string, secureUrl: string): boolean {
  const address = URL.parse(secureUrl);
  if (address?.protocol !== "https:") return false;
  // Only the scheme is exchanged: path, query and a port such as 8443 have to be the same for the
  // two to match.
  address.protocol = "http:";
  return address.href === url;
}
