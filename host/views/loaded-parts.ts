import { isLocalServerUrl } from "#common/net/local-server.ts";
import type { BrowserPage } from "../browser/browser-page.ts";
import type { DevToolsSession } from "../browser/page-session.ts";

/** When what stands at the path of an address has changed; undefined where it hasn't. */
export type WhenChanged = (path: string) => number | undefined;

/** What the page in front is made of: the places on this computer's servers that it has fetched something from, and when it did so last. */
export class LoadedParts {
  readonly #mainFrame: string;
  readonly #fetched = new Map<string, number>();
  /** Those that were asked for and may take its place. */
  readonly #pages = new Map<string, { at: number; isAnswer: boolean }>();
  #page = { at: 0, isAnswer: false };
  #toldAt = 0;

  constructor(page: Pick<BrowserPage, "targetId" | "eachFrame" | "eachWorker">) {
    this.#mainFrame = page.targetId;
    page.eachFrame((frame) => this.#hear(frame));
    page.eachWorker((worker) => this.#hear(worker));
  }

  /** When the page was last asked for, or told its server something. */
  get toldAt(): number {
    return this.#toldAt;
  }

  /** The page is about to be left, perhaps with a form that the owner has sent. */
  get isNextUnderWay(): boolean {
    return this.#pages.size > 0;
  }

  /** What a form was answered with can't be fetched again without sending the form again. */
  areOutdated(whenChanged: WhenChanged): boolean {
    return !this.#page.isAnswer && [...this.#fetched].some(([path, at]) => at < (whenChanged(path) ?? 0));
  }

  #hear(session: DevToolsSession): void {
    session.on("Network.requestWillBeSent", ({ request: { url, method }, requestId, loaderId, frameId, wallTime }) => {
      if (!isLocalServerUrl(url)) return;
      const at = wallTime * 1000;
      const { pathname = "" } = URL.parse(url) ?? {};
      const isPage = frameId === this.#mainFrame && requestId === loaderId;
      if (isPage) this.#pages.set(loaderId, { at, isAnswer: method !== "GET" });
      if (isPage || method !== "GET") this.#toldAt = at;
      this.#fetched.set(pathname, at);
    });
    session.on("Network.loadingFinished", ({ requestId }) => this.#pages.delete(requestId));
    session.on("Network.loadingFailed", ({ requestId }) => this.#pages.delete(requestId));
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== this.#mainFrame) return;
      // One that comes back from the history as it was has fetched nothing now.
      this.#page = this.#pages.get(frame.loaderId) ?? { at: 0, isAnswer: false };
      this.#pages.clear();
      for (const [path, at] of this.#fetched) if (at < this.#page.at) this.#fetched.delete(path);
      const { pathname = "" } = URL.parse(frame.unreachableUrl ?? frame.url) ?? {};
      if (!this.#fetched.has(pathname)) this.#fetched.set(pathname, this.#page.at);
    });
  }
}
