import type { DevToolsSession } from "../../browser/page-session.ts";

/** Documents in which nobody has done anything yet: what they send only fetches what they show. */
export class UntouchedDocuments {
  readonly #loaderIds = new Set<string>();
  #page = { frameId: "", loaderId: "" };

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.#page = { frameId: frame.id, loaderId: frame.loaderId };
      this.#loaderIds.clear();
      // Any other comes from the page before it, and not from its site.
      if (frame.url.startsWith("http")) this.#loaderIds.add(frame.loaderId);
    });
  }

  isPage(frameId: string | undefined): boolean {
    return frameId === this.#page.frameId;
  }

  get includePage(): boolean {
    return this.#loaderIds.has(this.#page.loaderId);
  }

  /** With its page, also its frames and workers are untouched. */
  includes(loaderId: string): boolean {
    return this.includePage || this.#loaderIds.has(loaderId);
  }

  /** For one that is on its way now. */
  add(loaderId: string): void {
    this.#loaderIds.add(loaderId);
  }

  /** To be called before anybody clicks or types in the page. */
  end(): void {
    this.#loaderIds.clear();
  }
}
