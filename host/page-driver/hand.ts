import { setTimeout as sleep } from "node:timers/promises";
import type { DevToolsSession } from "../browser/page-session.ts";
import { toBrowserKey, type KeyEvent } from "./key-events.ts";
import type { PageDocument } from "./page-document.ts";

/** See `PageReports`. */
export interface LostPresses {
  readonly lostPresses: number;
}

export type Key = Pick<KeyEvent, "key" | "code" | "keyCode">;

/** A page that takes longer to react to one event won't take the rest either. */
const reactionLimitMs = 10_000;
/** How long a person keeps the button of the mouse down. */
const heldMs = 70;

/**
 * Mouse and keyboard for one piece of work in a page. Each event waits until the page has taken the one before.
 * Every method rejects once the hand was cancelled or the page has gone.
 */
export class Hand {
  readonly #session: DevToolsSession;
  readonly #document: PageDocument;
  readonly #presses: LostPresses;
  readonly #cancelled: AbortSignal;
  readonly #stopped = new AbortController();
  readonly #detach: (() => void)[];
  #goOn = () => {};

  constructor(session: DevToolsSession, document: PageDocument, presses: LostPresses, cancelled: AbortSignal) {
    this.#session = session;
    this.#document = document;
    this.#presses = presses;
    this.#cancelled = cancelled;
    const cancel = () => this.#stop("The input was cancelled.");
    if (cancelled.aborted) cancel();
    cancelled.addEventListener("abort", cancel);
    this.#detach = [
      () => cancelled.removeEventListener("abort", cancel),
      session.on("Page.frameNavigated", ({ frame }) => {
        if (!frame.parentId) this.#stop("The page was left before the input was finished.");
      }),
      // The page has taken the event, but answers only when the dialog is closed.
      session.on("Page.javascriptDialogOpening", () => this.#goOn()),
    ];
  }

  /** To be called when the work is over. */
  withdraw(): void {
    for (const detach of this.#detach) detach();
  }

  async pause(ms: number, upToMoreMs = 0): Promise<void> {
    const { signal } = this.#stopped;
    await sleep(ms + Math.round(Math.random() * upToMoreMs), undefined, { signal }).catch(() => {});
    signal.throwIfAborted();
  }

  async click(x: number, y: number, isDouble = false): Promise<void> {
    await this.#deliver(() => this.#session.send("Input.dispatchMouseEvent", { type: "mouseMoved", x, y }));
    await this.pause(25);
    const lostBefore = this.#presses.lostPresses;
    await this.#press(x, y, heldMs);
    // Its answer comes after all that the page has told before.
    await this.#await(() => this.#session.send("Runtime.evaluate", { expression: "0" }).catch(() => {}));
    if (this.#presses.lostPresses > lostBefore && !this.#stopped.signal.aborted) await this.#press(x, y, 0);
    if (isDouble) await this.#press(x, y, heldMs, 2);
  }

  /** Many pages first have to notice that a field was left, or take no press that is shorter than a person's. */
  async #press(x: number, y: number, ms: number, clickCount = 1): Promise<void> {
    const send = (type: "mousePressed" | "mouseReleased", place = { x, y }) =>
      this.#session.send("Input.dispatchMouseEvent", { type, ...place, button: "left", clickCount });
    if (ms === 0) return this.#deliver(() => Promise.all([send("mousePressed"), send("mouseReleased")]));
    await this.#deliver(() => send("mousePressed"));
    // Whatever the page does with it, the button comes up again; beside the page, where the click isn't wanted any more.
    await this.pause(ms).catch(() => {});
    await this.#await(() => send("mouseReleased", this.#cancelled.aborted ? { x: -1, y: -1 } : { x, y }));
  }

  async pressKey(key: Key, held: { shift?: boolean; control?: boolean; meta?: boolean } = {}): Promise<void> {
    const modifiers = { shift: false, control: false, alt: false, meta: false, ...held };
    const event = { ...key, location: 0, isRepeat: false, modifiers };
    await this.#deliver(() => Promise.all([
      this.#session.send("Input.dispatchKeyEvent", toBrowserKey({ ...event, type: "keyDown" })),
      this.#session.send("Input.dispatchKeyEvent", toBrowserKey({ ...event, type: "keyUp" })),
    ]));
  }

  async insert(text: string): Promise<void> {
    await this.#deliver(() => this.#session.send("Input.insertText", { text }));
  }

  /** What the page does because of the event, such as closing, matters to the next event only. */
  async #deliver(send: () => Promise<unknown>): Promise<void> {
    this.#stopped.signal.throwIfAborted();
    // The browser would drop the event and call that done.
    if (this.#document.isDialogOpen) throw new Error("The page shows a dialog and takes no input until it is answered.");
    await this.#await(send);
  }

  async #await(send: () => Promise<unknown>): Promise<void> {
    const limit = setTimeout(() => this.#stop("The page doesn't react to input."), reactionLimitMs);
    await new Promise<void>((resolve) => {
      this.#goOn = resolve;
      send().then(() => resolve(), (error: Error) => this.#stop(error.message));
      if (this.#document.isDialogOpen) resolve();
    });
    clearTimeout(limit);
  }

  #stop(reason: string): void {
    this.#stopped.abort(new Error(reason));
    this.#goOn();
  }
}
