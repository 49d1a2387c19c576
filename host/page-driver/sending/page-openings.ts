import type { DevToolsSession } from "../../browser/page-session.ts";
import type { PausedRequest } from "../../browser/request-gate.ts";
import { nameOf, type NavigationReason } from "./request-news.ts";

/** Who has sent a page to what it shows: the studio, the owner, or the page itself. */
export class PageOpenings {
  /** Where the studio itself sends it: "" for somewhere in its history. On a busy computer, two may be on their way. */
  readonly #expected = new Set<string>();
  /** The number of that request. */
  #openedByOwner = "none";
  #hasArrived = false;
  #isOwners = false;
  /** Where it goes after a time, planned since somebody did something there. No code tells of that when the time has come. */
  readonly #planned = new Set<string>();
  /** What couldn't be reached: the browser shows a page of its own instead, and tries again by itself. */
  #unreachable = "";

  get hasArrived(): boolean {
    return this.#hasArrived;
  }

  /** The owner himself has opened what the page shows. */
  get isOwners(): boolean {
    return this.#isOwners;
  }

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession, isUntouched: () => boolean): void {
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      // Many a page begins empty.
      this.#hasArrived = frame.url.startsWith("http");
      this.#planned.clear();
      this.#unreachable = nameOf(frame.unreachableUrl ?? "");
    });
    session.on("Page.frameScheduledNavigation", ({ url }) => {
      if (!isUntouched()) this.#planned.add(nameOf(url));
    });
  }

  /** To be called before anybody clicks or types in the page. */
  endLoading(): void {
    this.#isOwners = false;
    if (this.#hasArrived) this.#expected.clear();
  }

  /** To be called before he opens an address or goes back himself. */
  noteOwners(): void {
    this.#isOwners = true;
  }

  /** To be called before the studio itself opens another address, or goes back (""). */
  expect(url: string): void {
    if (this.#hasArrived) this.#expected.clear();
    this.#hasArrived = false;
    this.#expected.add(nameOf(url));
  }

  areExpected(url: string): boolean {
    return this.#expected.has(nameOf(url));
  }

  arePlanned(url: string): boolean {
    return this.#planned.has(nameOf(url));
  }

  isTriedAgain({ method, url }: PausedRequest["request"]): boolean {
    return method === "GET" && nameOf(url) === this.#unreachable;
  }

  /** In his own browser, no page gives a reason for what he opens himself. He may be led on from there. */
  async areByOwner({ networkId = "", redirectedRequestId }: PausedRequest, findReason: () => Promise<NavigationReason | undefined>): Promise<boolean> {
    if (redirectedRequestId) return networkId === this.#openedByOwner;
    if (await findReason()) return false;
    this.#openedByOwner = networkId;
    // It may be the agent who goes back.
    this.#isOwners = !this.areExpected("");
    return true;
  }
}
