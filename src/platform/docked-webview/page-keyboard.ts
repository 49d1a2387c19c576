import { toKeyInput, type KeyInput } from "./key-input.ts";
import { routeKey } from "./key-route.ts";
import { madeKeyInput } from "./made-input.ts";
import type { InputReceiver } from "./page-surface.ts";

const isApple = /^(Mac|iP)/.test(navigator.platform);

/** What a phone's keyboard asks of the text field instead of pressing a key. */
const keysOfEdits: Partial<Record<string, string>> = {
  deleteContentBackward: "Backspace",
  deleteContentForward: "Delete",
  insertLineBreak: "Enter",
  insertParagraph: "Enter",
};

/**
 * Has the focus while the owner types into the page. A real text field, although nothing stays in it: only there
 * do input methods compose, and only there does the browser hand over what is pasted.
 */
export class PageKeyboard {
  readonly field = document.createElement("textarea");
  /** Where F6 leaves to: Tab goes on from here, beyond the page. */
  readonly exits = [document.createElement("span"), document.createElement("span")] as const;
  readonly #receiver: InputReceiver;
  readonly #heldKeys = new Map<string, KeyInput>();

  constructor(receiver: InputReceiver) {
    this.#receiver = receiver;
    const { field } = this;
    field.rows = 1;
    field.inputMode = "none";
    field.autocomplete = "off";
    field.spellcheck = false;
    field.autocapitalize = "off";
    field.ariaLabel = "Page";
    field.ariaDescription = "F6 leaves the page.";
    for (const exit of this.exits) {
      exit.className = "exit";
      exit.tabIndex = -1;
      exit.textContent = "You left the page. Tab goes on.";
      // From what Tab itself passes by, it would go back into the page.
      exit.addEventListener("focus", () => (exit.tabIndex = 0));
      exit.addEventListener("blur", () => (exit.tabIndex = -1));
    }
    field.addEventListener("keydown", (event) => this.#press(event));
    field.addEventListener("keyup", (event) => this.#release(event));
    field.addEventListener("blur", () => {
      this.#releaseAll();
      field.inputMode = "none";
    });
    field.addEventListener("beforeinput", (event) => this.#edit(event));
    field.addEventListener("compositionupdate", ({ data }) => receiver.send({ type: "composition", text: data, isFinal: false }));
    field.addEventListener("compositionend", ({ data }) => {
      receiver.send({ type: "composition", text: data, isFinal: true });
      field.value = "";
    });
    field.addEventListener("paste", (event) => {
      event.preventDefault();
      const text = event.clipboardData?.getData("text/plain");
      if (text) receiver.send({ type: "insertText", text });
    });
  }

  /** Lists of an input method open at the field, so it goes where the owner writes. */
  moveTo(x: number, y: number): void {
    this.field.style.translate = `${x}px ${y}px`;
  }

  /** A keyboard on the screen covers half the page: it comes only where there is something to write in. */
  showOnScreen(isWanted: boolean): void {
    this.field.inputMode = isWanted ? "text" : "none";
    // That alone doesn't bring it up.
    if (isWanted) this.field.focus({ preventScroll: true });
  }

  #press(event: KeyboardEvent): void {
    // A shortcut of the studio that wants to work here too has taken the key on its way down.
    if (event.defaultPrevented) return;
    const route = routeKey(event, isApple);
    if (route === "browser" || route === "text-field") return;
    event.preventDefault();
    event.stopPropagation();
    if (route === "leave") this.exits[event.shiftKey ? 0 : 1].focus();
    else if (route === "page") this.#pressInPage(event);
    else this.#receiver.travel(route);
  }

  #pressInPage(event: KeyboardEvent): void {
    const input = toKeyInput(event, isApple);
    this.#heldKeys.set(event.code, { ...input, type: "keyUp" });
    this.#receiver.send(input);
  }

  #release(event: KeyboardEvent): void {
    if (!this.#heldKeys.delete(event.code)) return;
    event.stopPropagation();
    this.#receiver.send(toKeyInput(event, isApple));
    // While Cmd is held, a Mac tells of no other key that is let go.
    if (event.key === "Meta") this.#releaseAll();
  }

  /** The page would otherwise take them for held until they are pressed again. */
  #releaseAll(): void {
    for (const release of this.#heldKeys.values()) this.#receiver.send(release);
    this.#heldKeys.clear();
  }

  /** Text without a key: from an emoji list, by dictation or from a keyboard on the screen. */
  #edit(event: InputEvent): void {
    if (event.isComposing || !event.cancelable) return;
    event.preventDefault();
    const key = keysOfEdits[event.inputType];
    const text = event.data ?? event.dataTransfer?.getData("text/plain");
    if (key) for (const type of ["keyDown", "keyUp"] as const) this.#receiver.send(madeKeyInput(type, key));
    else if (text) this.#receiver.send({ type: "insertText", text });
  }
}
