import type { DevToolsSession } from "../browser/page-session.ts";
import type { TellEvent, ViewEvent } from "./view-event.ts";

const seenPatienceMs = 30_000;
/** Nobody sees the dialog of a hidden page, but the agent may answer it. */
const hiddenPatienceMs = 3000;
const leavingTimeMs = 5000;

type Dialog = ViewEvent & { type: "dialog" };

/** A page stands still while it shows a dialog, so each one is answered in the end, unless the browser's own window shows it. */
export class PageDialogs {
  readonly #session: DevToolsSession;
  readonly #isShown: (() => boolean) | null;
  readonly #tell: TellEvent;
  #open: Dialog | null = null;
  #patience: NodeJS.Timeout | undefined;
  #leavingSince = 0;

  /** `isShown` is null for a page in a window of its own: there the owner may take his time. */
  constructor(session: DevToolsSession, isShown: (() => boolean) | null, tell: TellEvent) {
    this.#session = session;
    this.#isShown = isShown;
    this.#tell = tell;
    session.on("Page.javascriptDialogOpening", ({ type: kind, message, defaultPrompt: defaultText = "" }) => {
      const isOurLeaving = kind === "beforeunload" && Date.now() - this.#leavingSince < leavingTimeMs;
      if (isOurLeaving) return this.answer(true);
      this.#open = { type: "dialog", kind, message, defaultText };
      this.ask();
    });
    session.on("Page.javascriptDialogClosed", () => {
      clearTimeout(this.#patience);
      if (this.#open) tell({ type: "dialog-closed" });
      this.#open = null;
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

  answer(accept: boolean, promptText?: string): void {
    clearTimeout(this.#patience);
    this.#session.send("Page.handleJavaScriptDialog", { accept, promptText }).catch(() => {});
  }

  /** The studio is about to take the page elsewhere, and the page must not object. */
  expectLeaving(): void {
    this.#leavingSince = Date.now();
  }
}
