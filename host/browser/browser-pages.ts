/*
 * Keeps a `BrowserPage` for each open page and sorts the pages that `open` asked for from those
 * that came up otherwise, which go to `onPopup`. The browser reports both kinds through the same
 * attach event, so `#receive` registers each page first, and `open` then claims its own from
 * `#unclaimed`. `watch` has to run before `open`, because only attached pages get into `#open`.
 */
import type { Protocol } from "devtools-protocol";
import { BrowserPage, type SharedInBrowser } from "./browser-page.ts";
import { ClipboardReader } from "./clipboard-reader.ts";
import type { DevToolsSession } from "./page-session.ts";
import { SiteWorkers } from "./site-workers.ts";
import { VirtualScreens } from "./virtual-screens.ts";

/** A window that a page opened. */
export interface Popup {
  page: BrowserPage;
  openerTargetId: string;
  /** "" when it isn't known yet. */
  url: string;
}

/** All pages that are open in one browser, whoever opened them. */
export class BrowserPages {
  readonly #browser: DevToolsSession;
  readonly #shared: SharedInBrowser;
  readonly #onPopup: (popup: Popup) => void;
  readonly #isOneWindow: boolean;
  readonly #open = new Map<string, BrowserPage>();
  readonly #unclaimed = new Set<BrowserPage>();
  /**
   * Settles when the latest `open` is done, and never rejects, so one failure doesn't block the
   * openings after it.
   */
  #lastOpening: Promise<unknown> = Promise.resolve();
  #lastRequest = { openerTargetId: "", url: "" };

  /** In one window, the pages are its tabs. */
  constructor(shared: Pick<SharedInBrowser, "pipe" | "downloads" | "hideSecrets">, onPopup: (popup: Popup) => void, isOneWindow: boolean) {
    const { pipe } = shared;
    this.#browser = pipe.session();
    this.#shared = {
      ...shared, clipboard: new ClipboardReader(pipe), siteWorkers: new SiteWorkers(pipe), screens: new VirtualScreens(this.#browser),
    };
    this.#onPopup = onPopup;
    this.#isOneWindow = isOneWindow;
    this.#browser.on("Target.attachedToTarget", (target) => void this.#receive(target));
    this.#browser.on("Target.detachedFromTarget", ({ sessionId, targetId = "" }) => {
      // Other sessions with the same page may end while it lives on; only the end of the page's
      // own session counts.
      if (this.#open.get(targetId)?.session.sessionId === sessionId) this.#forget(targetId);
    });
  }

  get areOpen(): boolean {
    return this.#open.size > 0;
  }

  async watch(): Promise<void> {
    const filter = [{ type: "page" }, { exclude: true }];
    // New pages are held at their start until `BrowserPage.begin` lets them run.
    await this.#browser.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter });
  }

  open(url: string, browserContextId?: string): Promise<BrowserPage> {
    const opening = this.#lastOpening.then(async () => {
      // Decided when its turn comes, not at the call: of two quick calls in one-window mode, the
      // first makes the window and the second sees it open and adds a tab.
      const newWindow = !this.#isOneWindow || !this.areOpen;
      const { targetId } = await this.#browser.send("Target.createTarget", { url, browserContextId, newWindow });
      // `#receive` has registered the page by now, if the browser attached to it.
      const page = this.#open.get(targetId);
      if (!page) throw new Error("The browser did not open the page.");
      this.#unclaimed.delete(page);
      return page;
    });
    this.#lastOpening = opening.catch(() => {});
    return opening;
  }

  /** For when the browser has ended. */
  forgetAll(): void {
    for (const targetId of this.#open.keys()) this.#forget(targetId, true);
  }

  async #receive({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): Promise<void> {
    const { type, targetId, openerId } = targetInfo;
    // Also told: further sessions with the browser itself, or with a page for a picture.
    if (type !== "page" || this.#open.has(targetId)) return;
    const page = new BrowserPage(this.#shared, targetId, sessionId);
    this.#open.set(targetId, page);
    this.#hearRequests(page);
    if (!openerId) {
      // Either the studio asked for this page, or the owner opened a link in a new tab: that names no opener.
      this.#unclaimed.add(page);
      // `open` removes its page from `#unclaimed` before this settles. If the page is still there
      // afterwards, nobody here asked for it and it is treated as a popup.
      await this.#lastOpening;
      if (!this.#unclaimed.delete(page)) return;
    }
    const request = this.#lastRequest;
    const openerTargetId = openerId ?? request.openerTargetId;
    // The address is passed on only if the last request came from the same opener. If page A
    // opened this one but page B asked last, `url` is "". Without an `openerId`, the last asking
    // page is taken as the opener.
    this.#onPopup({ page, openerTargetId, url: request.openerTargetId === openerTargetId ? request.url : "" });
  }

  #hearRequests(page: BrowserPage): void {
    const openerTargetId = page.targetId;
    // Frames of other sites count as the page that holds them.
    page.eachFrame((session) => {
      session.on("Page.windowOpen", ({ url }) => void (this.#lastRequest = { openerTargetId, url }));
      session.on("Page.frameRequestedNavigation", ({ url, disposition }) => {
        if (disposition === "newTab" || disposition === "newWindow") this.#lastRequest = { openerTargetId, url };
      });
    });
  }

  #forget(targetId: string | undefined, isWithBrowser = false): void {
    const page = this.#open.get(targetId ?? "");
    // A detach that follows `forgetAll` finds nothing here, so `end` runs once per page.
    if (!page) return;
    this.#open.delete(page.targetId);
    page.end(isWithBrowser);
  }
}
