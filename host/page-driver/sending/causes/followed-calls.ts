import { setTimeout as sleep } from "node:timers/promises";
import { keepNewest, setNewest } from "#common/keep-newest.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import type { CallChain } from "./call-chain.ts";

/** How many steps back the browser follows what has led to a request. */
const longestChain = 32;
/** A page that shows a dialog doesn't answer. */
const longestWaitMs = 300;
const mostTimers = 5000;
/** What runs again after such a time, though nobody did anything, runs by its own clock. What comes of one press comes faster. */
export const shortestBeatMs = 5000;

/** Code that timers of pages have run by themselves. */
const ownTimers = new Set<string>();
/** The pages of one site may share what the browser knows of their calls. */
const followed = new Set<FollowedCalls>();

/**
 * Has the browser note what has begun each call of a page. Whatever comes of a press has been begun since, so that it can be told from what the
 * page does by its own clock.
 */
export class FollowedCalls {
  readonly #sessions = new Set<DevToolsSession>();
  /** Code that the browser has called once the page had answered to the press. */
  readonly #laterRoots = new Set<string>();
  /** When it did so first, after whatever press. */
  readonly #calledSince = new Map<string, number>();
  /** The agent has pressed something in this document: what that has put off must keep its beginning, however much is pressed later. */
  #isPressed = false;

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    this.#sessions.add(session);
    if (this.#isFollowed) void setDepth(session, longestChain);
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#isPressed = false;
      // The browser forgets it with each change to another site.
      if (this.#isFollowed) void setDepth(session, longestChain);
    });
  }

  /**
   * Whether a request comes of something else than the press, such as a timer that ran before. `isAnswered`: whatever the browser has called because of
   * the press, it has called by now.
   */
  isByItself(chain: CallChain | undefined, isAnswered: boolean): boolean {
    if (!chain) return false;
    if (this.#isFollowed && isAnswered && chain.isCalledByBrowser) this.#noteLater(chain.root);
    return ownTimers.has(chain.root) || this.#laterRoots.has(chain.root);
  }

  /** To be called for a page that a press opens. */
  follow(): void {
    if (this.#isFollowed) return;
    followed.add(this);
    for (const session of this.#sessions) void setDepth(session, longestChain);
  }

  /** To be called before a press: what was begun before the first one is forgotten, so that only what comes of presses has a beginning. */
  async followAnew(): Promise<void> {
    this.#laterRoots.clear();
    if (!this.#isPressed) await this.#setDepths(0);
    this.#isPressed = true;
    void this.#setDepths(longestChain);
  }

  /** To be called before the owner does something himself while a press may still bring something: from then on, only what he begins has a beginning. */
  async followOwner(): Promise<void> {
    this.#isPressed = false;
    await this.#setDepths(0);
    await this.#setDepths(longestChain);
  }

  /** Whether nothing that anybody has begun since has led to a request, and the page doesn't send it by its own clock. */
  wasBegunBefore(chain: CallChain | undefined): boolean {
    return chain?.isCalledByBrowser === true && !ownTimers.has(chain.root) && !this.#laterRoots.has(chain.root);
  }

  /** It takes the page some time. */
  end(): void {
    this.#isPressed = false;
    if (!followed.delete(this)) return;
    for (const session of this.#sessions) void setDepth(session, 0);
  }

  async #setDepths(maxDepth: number): Promise<void> {
    followed.add(this);
    const sessions = [...followed].flatMap((page) => (maxDepth === 0 && page.#isPressed ? [] : [...page.#sessions]));
    await Promise.race([Promise.all(sessions.map((session) => setDepth(session, maxDepth))), sleep(longestWaitMs, undefined, { ref: false })]);
  }

  #noteLater(code: string): void {
    this.#laterRoots.add(code);
    const since = this.#calledSince.get(code) ?? performance.now();
    if (performance.now() - since > shortestBeatMs) noteTimers([code]);
    setNewest(this.#calledSince, code, since, mostTimers);
  }

  get #isFollowed(): boolean {
    return followed.has(this);
  }
}

/** To be called with code that has run though nobody had done anything in its page. */
export function noteTimers(codes: readonly string[]): void {
  for (const code of codes) ownTimers.add(code);
  keepNewest(ownTimers, mostTimers);
}

/** Whether it comes of a timer that ran before the press. */
export function isByOwnTimer(chain: CallChain | undefined): boolean {
  return chain !== undefined && ownTimers.has(chain.root);
}

function setDepth(session: DevToolsSession, maxDepth: number): Promise<unknown> {
  // A frame or a worker may be gone.
  return session.send("Runtime.setAsyncCallStackDepth", { maxDepth }).catch(() => {});
}
