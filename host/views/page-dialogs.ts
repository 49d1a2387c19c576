import type { Outcome } from "#common/operations/operation-types.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import { dropPage } from "./drop-page.ts";
import type { TellEvent, ViewEvent } from "./view-event.ts";

const seenPatienceMs = 30_000;
/** Nobody sees the dialog of a hidden page, but the agent may answer it. */
const hiddenPatienceMs = 3000;
/** The agent may have to ask the owner first, who is on his way with his phone. */
const keptPatienceMs = 15 * 60_000;
const travelTimeMs = 5000;

type Dialog = ViewEvent & { type: "dialog" };

/** Never fails. `isGone`: the page in front had to be dropped. */
export type LeavePage = (isGone: boolean) => Promise<Outcome>;

/** A page stands still while it shows a dialog, so each one is answered in the end, unless the browser's own window shows it. */
export class PageDialogs {
  readonly #session: DevToolsSession;
  readonly #isShown: (() => boolean) | null;
  readonly #tell: TellEvent;
  #open: Dialog | null = null;
  #isKept = false;
  #patience: NodeJS.Timeout | undefined;
  /** The newest attempt to take the page elsewhere, and what is done when it speaks all the same. */
  #leaving = { isOver: true, onSpeech: () => {} };

  /** `isShown` is null for a page in a window of its own: there the owner may take his time. */
  constructor(session: DevToolsSession, isShown: (() => boolean) | null, tell: TellEvent) {
    this.#session = session;
    this.#isShown = isShown;
    this.#tell = tell;
    session.on("Page.javascriptDialogOpening", ({ type: kind, message, defaultPrompt: defaultText = "" }) => {
      if (!this.#leaving.isOver) {
        if (kind !== "beforeunload") this.#leaving.onSpeech();
        return this.answer(kind === "beforeunload");
      }
      this.#open = { type: "dialog", kind, message, defaultText };
      this.#isKept = false;
      this.ask();
    });
    session.on("Page.javascriptDialogClosed", () => {
      clearTimeout(this.#patience);
      if (this.#open) tell({ type: "dialog-closed" });
      this.#open = null;
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#leaving.isOver = true;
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
    if (isSeen !== undefined && !this.#isKept) this.#answerIn(isSeen ? seenPatienceMs : hiddenPatienceMs);
  }

  /** Whoever knows of the dialog will answer it. */
  keep(): void {
    if (!this.#open || this.#isKept || !this.#isShown) return;
    this.#isKept = true;
    this.#answerIn(keptPatienceMs);
  }

  /** A prompt that is accepted without a text keeps the one it came with. */
  answer(accept: boolean, promptText = this.#open?.defaultText): void {
    clearTimeout(this.#patience);
    this.#session.send("Page.handleJavaScriptDialog", { accept, promptText }).catch(() => {});
  }

  #answerIn(patienceMs: number): void {
    const isAlert = this.#open?.kind === "alert";
    clearTimeout(this.#patience);
    this.#patience = setTimeout(() => this.answer(isAlert), patienceMs);
  }

  /** From now on the page can neither object nor keep anybody waiting. */
  expectLeaving(onSpeech = () => {}): { isOver: boolean } {
    // It stands still while it asks something, and would not leave.
    if (this.#open) this.answer(false);
    this.#leaving = { isOver: false, onSpeech };
    return this.#leaving;
  }

  /**
   * Takes the page elsewhere. A dialog that comes just before the next document can't be answered, and that document never
   * comes: so a page that speaks now is dropped, and `go` is called once more.
   */
  leave(go: LeavePage, arrivalMs = 0): Promise<Outcome> {
    return new Promise((resolve) => {
      const leaving = this.expectLeaving(() => resolve(this.#leaveByForce(go)));
      void go(false).then((outcome) => {
        resolve(outcome);
        // The address may have been a file, or a part of the same page.
        setTimeout(() => void (leaving.isOver = true), arrivalMs).unref();
      });
    });
  }

  /** A step through the history tells of no arrival. */
  leaveByHistory(go: LeavePage): Promise<Outcome> {
    return this.leave(go, travelTimeMs);
  }

  async #leaveByForce(go: LeavePage): Promise<Outcome> {
    const leaving = this.expectLeaving();
    await dropPage(this.#session);
    leaving.isOver = true;
    return go(true);
  }
}
