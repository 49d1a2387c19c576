import type { DevToolsSession } from "../../../browser/page-session.ts";
import type { PausedRequest } from "../../../browser/request-gate.ts";
import type { RequestNews } from "../request-news.ts";
import type { CallChain } from "./call-chain.ts";
import { FollowedCalls } from "./followed-calls.ts";
import { PageListeners } from "./page-listeners.ts";

/** What has led to the requests of a page. */
export class RequestCauses {
  readonly calls = new FollowedCalls();
  readonly listeners: PageListeners;
  readonly #news: RequestNews;

  constructor(news: RequestNews, session: DevToolsSession | undefined) {
    this.#news = news;
    this.listeners = new PageListeners(session);
  }

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    this.calls.hear(session);
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.listeners.forget();
    });
  }

  /** See `FollowedCalls`. */
  async areOther(paused: PausedRequest, isAnswered: boolean): Promise<boolean> {
    return this.calls.isByItself(await this.#chainOf(paused), isAnswered);
  }

  /** See `FollowedCalls`. */
  async wereThereBefore(paused: PausedRequest): Promise<boolean> {
    return this.calls.wasBegunBefore(await this.#chainOf(paused));
  }

  /** See `PageListeners`. */
  async wereLeftToNextPress(paused: PausedRequest): Promise<boolean> {
    return this.listeners.haveBegun((await this.#chainOf(paused))?.begunBy);
  }

  /** Equal for what the same code has begun; "" where nobody knows. */
  async nameOf(paused: PausedRequest): Promise<string> {
    const chain = await this.#chainOf(paused);
    return chain ? [chain.sender, chain.root, ...chain.timed].join(" ") : "";
  }

  /** What runs as the page sends it; "" where nobody knows. */
  async codeOf(paused: PausedRequest): Promise<string> {
    return (await this.#chainOf(paused))?.sender.split(" ")[0] ?? "";
  }

  async #chainOf(paused: PausedRequest): Promise<CallChain | undefined> {
    return (await this.#news.begunWith(paused))?.chain;
  }
}
