import type { DevToolsSession } from "../../../browser/page-session.ts";

/** Documents in which nobody has done anything yet: what they send only fetches what they show. */
export class UntouchedDocuments {
  readonly #loaderIds = new Set<string>();
  /** Those of the pages before, which may still send something. */
  readonly #left = new Set<string>();
  #shown = new Set<string>();
  #page = { frameId: "", loaderId: "" };

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#turnTo(frame);
      this.#shown.add(frame.loaderId);
    });
  }

  /** The first document is that of the page itself. */
  isPage(frameId: string | undefined): boolean {
    return this.#page.frameId === "" || frameId === this.#page.frameId;
  }

  /** The document that the page shows. */
  get pageLoaderId(): string {
    return this.#page.loaderId;
  }

  get includePage(): boolean {
    return this.#loaderIds.has(this.#page.loaderId);
  }

  /** With its page, also its frames and workers are untouched. */
  includes(loaderId: string): boolean {
    return !this.#left.has(loaderId) && (this.includePage || this.#loaderIds.has(loaderId));
  }

  /** For one that is on its way now. */
  add(loaderId: string): void {
    this.#loaderIds.add(loaderId);
  }

  /** To be called before anybody clicks or types in the page. */
  end(): void {
    this.#loaderIds.clear();
  }

  #turnTo({ id: frameId, loaderId, url }: { id: string; loaderId: string; url: string }): void {
    for (const left of this.#shown) this.#left.add(left);
    this.#shown = new Set();
    // The browser may bring a page back as it was.
    this.#left.delete(loaderId);
    this.#page = { frameId, loaderId };
    this.#loaderIds.clear();
    // Any other comes from the page before it, and not from its site.
    if (url.startsWith("http")) this.#loaderIds.add(loaderId);
  }
}
