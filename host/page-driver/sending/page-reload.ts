import { setTimeout as sleep } from "node:timers/promises";
import type { DrivenPage } from "./page-requests.ts";

/** A page that shows a dialog doesn't answer. */
const longestTurnMs = 500;

/** Loads a page anew, for what is gone only with it. */
export class PageReload {
  readonly #page: DrivenPage;
  readonly #expectLeaving: (url: string) => void;
  /** Its address when somebody did something there last. "" for a page in which nobody has. */
  #pressedAt = "";
  #hasReloaded = false;
  /** The page has come as the answer to something that was sent. */
  #isAnswerToForm = false;

  /** `expectLeaving` is called before the page goes, with "" where its address stays. */
  constructor(page: DrivenPage, expectLeaving: (url: string) => void) {
    this.#page = page;
    this.#expectLeaving = expectLeaving;
  }

  /** To be called for each new page, as it is asked for. */
  noteAsked(method: string): void {
    this.#isAnswerToForm = method !== "GET";
  }

  /** To be called when it has come. */
  noteArrived(): void {
    this.#pressedAt = "";
  }

  /** To be called before anybody clicks or types in the page. */
  begin(address: string): void {
    this.#pressedAt = address;
    this.#hasReloaded = false;
  }

  /**
   * Once for each press: many a page sends the same again as it loads, and would be loaded anew for ever. A press may have given the page another
   * address, too, which could do by itself what was refused. And what has led to the page isn't done again, such as "/heater?turn=on": a page that
   * has come with an order that was sent stays, without what was refused. `prepare` is called only where the page doesn't stay.
   */
  run(prepare = async (): Promise<void> => {}): void {
    if (this.#hasReloaded || this.#isAnswerToForm) return;
    this.#hasReloaded = true;
    const shown = this.#page.addressOf();
    const { origin, pathname } = URL.parse(this.#pressedAt.startsWith("http") ? this.#pressedAt : shown) ?? {};
    const url = `${origin}${pathname}`;
    const hasTurned = url.startsWith("http") && url !== shown;
    this.#expectLeaving(hasTurned ? url : "");
    // Opened anew in any other way, the page before would live on, with what its sockets still hold.
    const turnBack = hasTurned && this.#page.session?.send("Runtime.evaluate", { expression: `history.replaceState(null, "", ${JSON.stringify(url)})` }).catch(() => {});
    void Promise.all([prepare(), Promise.race([turnBack, sleep(longestTurnMs, undefined, { ref: false })])]).then(() => this.#page.session?.send("Page.reload").catch(() => {}));
  }
}
