/*
 * Translates the owner's mouse, wheel, key and text events into input commands of one browser
 * session. Events go out without waiting for the answers to earlier ones, unless the page first
 * has to get ready; then they queue behind a shared promise in the order of their dispatch. The
 * place of the last mouse press is kept for callers.
 */
import type { ViewInputEvent } from "#common/operations/docked-view-operations.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import { modifierBits, toBrowserKey } from "./key-events.ts";

const mouseTypes = { mouseDown: "mousePressed", mouseUp: "mouseReleased", mouseMove: "mouseMoved" } as const;

/** Passes on at once what the owner does: the page answers late, and not at all while something is dragged. */
export class OwnerInput {
  readonly #session: DevToolsSession;
  #lastPress = { x: 0, y: 0 };
  /**
   * While this is set, each new event lines up behind it, even one that came without a wait of its
   * own.
   */
  #waitsFor: Promise<void> | undefined;

  constructor(session: DevToolsSession) {
    this.#session = session;
  }

  get lastPress(): Readonly<{ x: number; y: number }> {
    return this.#lastPress;
  }

  /** `waitsFor`: the page isn't ready for it before. Nothing overtakes it. */
  dispatch(event: ViewInputEvent, waitsFor?: Promise<void>): void {
    // A failed command is dropped silently, since nobody awaits it.
    const send = () => void this.#send(event).catch(() => {});
    if (waitsFor) {
      // Joining the earlier wait keeps the order when a second one comes before the first is over.
      // Only the newest wait may clear the field: if A ends while B is pending, the field holds
      // B's promise and stays.
      const ready = Promise.all([this.#waitsFor, waitsFor]).then(() => {
        if (this.#waitsFor === ready) this.#waitsFor = undefined;
      });
      this.#waitsFor = ready;
    }
    if (this.#waitsFor) void this.#waitsFor.then(send);
    else send();
  }

  #send(event: ViewInputEvent): Promise<void> {
    const session = this.#session;
    switch (event.type) {
      case "mouseDown":
      case "mouseUp":
      case "mouseMove": {
        const { x, y, button, clickCount, heldButtons: buttons } = event;
        // Set on sending, so a press that still queues doesn't show in `lastPress` yet.
        if (event.type === "mouseDown") this.#lastPress = { x, y };
        const modifiers = modifierBits(event.modifiers);
        return session.send("Input.dispatchMouseEvent", { type: mouseTypes[event.type], x, y, button, buttons, clickCount, modifiers });
      }
      case "wheel": {
        const { x, y, deltaX, deltaY } = event;
        const modifiers = modifierBits(event.modifiers);
        return session.send("Input.dispatchMouseEvent", { type: "mouseWheel", x, y, deltaX, deltaY, modifiers });
      }
      case "keyDown":
      case "keyUp":
        return session.send("Input.dispatchKeyEvent", toBrowserKey(event));
      case "insertText":
        return session.send("Input.insertText", { text: event.text });
      case "composition": {
        const { text, isFinal } = event;
        // Finished text is inserted for good. Unfinished text is shown as a composition with the
        // caret at its end, at 2 for "ab"; an empty final text comes here too and leaves the
        // composition empty.
        if (isFinal && text) return session.send("Input.insertText", { text });
        return session.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
      }
    }
  }
}
