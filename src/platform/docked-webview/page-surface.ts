import type { ViewInputEvent } from "#common/operations/docked-view-operations.ts";
import type { FittedPage } from "./fit-page.ts";
import { PageCanvas } from "./page-canvas.ts";
import { PageKeyboard } from "./page-keyboard.ts";
import { connectDroppedFiles } from "./dropped-files.ts";
import { connectMouse } from "./page-mouse.ts";
import { connectTouch, touchLook } from "./page-touch.ts";

export interface InputReceiver {
  send(event: ViewInputEvent): void;
  /** The owner pressed a key or a mouse button that is there for the page's history. */
  travel(step: "reload" | "back" | "forward"): void;
  /** The owner let go of files over this place of the page. */
  drop(files: readonly File[], place: { x: number; y: number }): void;
  /** Whether the tap that was just made put the cursor into a text of the page. */
  takesText(): Promise<boolean>;
}

const look = new CSSStyleSheet();
look.replaceSync(`
  :host { display: block; position: relative; overflow: clip; }
  .surface { position: absolute; top: 0; left: 0; transform-origin: 0 0; user-select: none; }
  canvas { display: block; pointer-events: none; }
  /* Before its first picture it is a black box. */
  canvas:not([style]) { display: none; }
  .notice { position: absolute; inset: 0; display: grid; place-content: center; margin: 0; padding: 24px; text-align: center; }
  .notice:empty { display: none; }
  .surface:has(+ .notice:not(:empty)) { opacity: 0.3; }
  textarea {
    position: absolute; top: 0; left: 0; width: 1px; height: 20px; padding: 0; border: 0; resize: none;
    opacity: 0; pointer-events: none; font-size: 16px; white-space: pre; overflow: hidden;
  }
  .picker { position: absolute; opacity: 0; pointer-events: none; }
  .exit { position: absolute; inset: auto 0 0; padding: 8px; text-align: center; background: Canvas; }
  .exit:not(:focus) { clip-path: inset(50%); pointer-events: none; }
`);

/** What an element shows of its page, and where the owner's mouse, fingers and keys arrive. */
export class PageSurface {
  readonly canvas = new PageCanvas();
  /** As large as the page and shown at its scale, so that its pixels are the page's. */
  readonly element = document.createElement("div");
  readonly #keyboard: PageKeyboard;
  readonly #notice = document.createElement("p");

  constructor(root: ShadowRoot, receiver: InputReceiver) {
    this.#keyboard = new PageKeyboard(receiver);
    this.element.className = "surface";
    this.element.append(this.canvas.element);
    this.#notice.className = "notice";
    this.#notice.role = "status";
    const [exitBefore, exitAfter] = this.#keyboard.exits;
    root.adoptedStyleSheets = [look, touchLook];
    root.append(exitBefore, this.#keyboard.field, this.element, this.#notice, exitAfter);

    this.element.addEventListener("pointerdown", (event) => {
      const { left, top } = root.host.getBoundingClientRect();
      this.#keyboard.moveTo(event.clientX - left, event.clientY - top);
      this.focus();
    });
    this.element.addEventListener("click", ({ pointerType }) => {
      if (pointerType !== "mouse") void receiver.takesText().then((isWanted) => this.#keyboard.showOnScreen(isWanted));
    });
    connectMouse(this.element, receiver);
    connectDroppedFiles(this.element, receiver);
    connectTouch(this.element, (event) => receiver.send(event));
  }

  fit({ width, height, scale, density }: FittedPage): void {
    Object.assign(this.element.style, { width: `${width}px`, height: `${height}px`, transform: `scale(${scale})` });
    this.canvas.density = density;
  }

  focus(): void {
    const { field } = this.#keyboard;
    // Taking it once more would bring back a keyboard that the owner has put away.
    if (!field.matches(":focus")) field.focus({ preventScroll: true });
  }

  showNotice(notice: string | null): void {
    this.#notice.textContent = notice;
  }

  /** The page names any cursor of CSS, but an address in it would be fetched by the studio. */
  showCursor(cursor: string): void {
    this.element.style.cursor = /[a-z-]+$/.exec(cursor)?.[0] ?? "";
  }
}
