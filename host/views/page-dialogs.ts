import type { Outcome } from "#common/operations/operation-types.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import { dropPage, silencePage } from "./silence-page.ts";
import type { TellEvent, ViewEvent } from "./view-event.ts";

const seenPatienceMs = 30_000;
/** Nobody sees the dialog of a hidden page, but the agent may answer it. */
const hiddenPatienceMs = 3000;
const travelTimeMs = 5000;

type Dialog = ViewEvent & { type: "dialog" };

/** A page stands still while it shows a dialog, so each one is answered in the end, unless the browser's own window shows it. */
export class PageDialogs {
  readonly #session: DevToolsSession;
  readonly #isShown: (() => boolean) | null;
  readonly #tell: TellEvent;
  #open: Dialog | null = null;
  #patience: NodeJS.Timeout | undefined;
  /** The newest attempt to take the page elsewhere. */
  #leaving = { isOver: true };
  #hasSpoken = false;

  /** `isShown` is null for a page in a window of its own: there the owner may take his time. */
  constructor(session: DevToolsSession, isShown: (() => boolean) | null, tell: TellEvent) {
    this.#session = session;
    this.#isShown = isShown;
    this.#tell = tell;
    session.on("Page.javascriptDialogOpening", ({ type: kind, message, defaultPrompt: defaultText = "" }) => {
      this.#hasSpoken ||= kind !== "beforeunload";
      if (!this.#leaving.isOver) return this.answer(kind === "beforeunload");
      this.#open = { type: "dialog", kind, message, defaultText };
      this.ask();
    });
    session.on("Page.javascriptDialogClosed", () => {
      clearTimeout(this.#patience);
      if (this.#open) tell({ type: "dialog-closed" });
      this.#open = null;
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.#leaving = { isOver: true };
      this.#hasSpoken = false;
    });
  }

  get open(): Dialog | null {
    return this.#open;
  }

  /** Tells of the open dialog, if there is one. A window that takes over the page hasn't heard of it. */
  ask(isSeen = this.#isShown?.()): void {
    const dialog = this.#open;
    if (!dialog) return;
    this.#tell(dialog);
    clearTimeout(this.#patience);
    if (isSeen === undefined) return;
    this.#patience = setTimeout(() => this.answer(dialog.kind === "alert"), isSeen ? seenPatienceMs : hiddenPatienceMs);
  }

  /** A prompt that is accepted without a text keeps the one it came with. */
  answer(accept: boolean, promptText = this.#open?.defaultText): void {
    clearTimeout(this.#patience);
    this.#session.send("Page.handleJavaScriptDialog", { accept, promptText }).catch(() => {});
  }

  /** From now on the page can neither object nor keep anybody waiting. */
  expectLeaving(): { isOver: boolean } {
    // It stands still while it asks something, and would not leave.
    if (this.#open) this.answer(false);
    return (this.#leaving = { isOver: false });
  }

  /** Has the page out of the way while it is taken to a new address. */
  async leave(load: () => Promise<Outcome>): Promise<Outcome> {
    const { stay } = await this.#makeWay();
    const outcome = await load();
    // The address may have been a file, or a part of the same page.
    stay();
    return outcome;
  }

  /** Before a step through the history, which tells of no arrival. Answers whether the page is gone already. */
  async makeWayForTravel(): Promise<boolean> {
    const { stay, isGone } = await this.#makeWay();
    setTimeout(stay, travelTimeMs).unref();
    return isGone;
  }

  async #makeWay(): Promise<{ stay: () => void; isGone: boolean }> {
    const leaving = this.expectLeaving();
    const letSpeak = this.#hasSpoken ? await silencePage(this.#session) : () => {};
    if (!letSpeak) await dropPage(this.#session);
    const stay = () => {
      leaving.isOver = true;
      letSpeak?.();
    };
    return { stay, isGone: !letSpeak };
  }
}
