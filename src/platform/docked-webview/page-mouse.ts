import { readModifiers } from "./key-input.ts";
import type { InputReceiver } from "./page-surface.ts";

const buttonNames = ["left", "middle", "right", "back", "forward"] as const;
/** The button that drags, by the mask of all that are held. */
const draggingButton = (held: number) => (held & 1 ? "left" : held & 2 ? "right" : held & 4 ? "middle" : "none");
const lineHeight = 40;

/** Passes mouse and pen on to the page. The surface's pixels are the page's, however large they are shown. */
export function connectMouse(surface: HTMLElement, receiver: InputReceiver): void {
  const pass = (type: "mouseDown" | "mouseUp" | "mouseMove") => (event: MouseEvent) => {
    const button = type === "mouseMove" ? draggingButton(event.buttons) : (buttonNames[event.button] ?? "none");
    event.preventDefault();
    if (button === "back" || button === "forward") {
      if (type === "mouseUp") receiver.travel(button);
      return;
    }
    receiver.send({
      type, x: event.offsetX, y: event.offsetY, button,
      heldButtons: event.buttons, clickCount: type === "mouseMove" ? 0 : event.detail, modifiers: readModifiers(event),
    });
  };
  surface.addEventListener("mousedown", pass("mouseDown"));
  surface.addEventListener("mouseup", pass("mouseUp"));
  surface.addEventListener("mousemove", pass("mouseMove"));
  surface.addEventListener("contextmenu", (event) => event.preventDefault());
  // A selection goes on while the mouse is dragged beyond the page.
  surface.addEventListener("pointerdown", (event) => surface.setPointerCapture(event.pointerId));
  surface.addEventListener("mouseleave", (event) => {
    // Takes back what the page shows under the mouse.
    receiver.send({ type: "mouseMove", x: -1, y: -1, button: "none", heldButtons: 0, clickCount: 0, modifiers: readModifiers(event) });
  });
  surface.addEventListener("wheel", (event) => {
    event.preventDefault();
    // What the owner sees moves as far as in any window.
    const scale = surface.getBoundingClientRect().width / surface.offsetWidth;
    const pixels = [1 / scale, lineHeight / scale, surface.clientHeight][event.deltaMode] ?? 1;
    receiver.send({
      type: "wheel", x: event.offsetX, y: event.offsetY,
      deltaX: event.deltaX * pixels, deltaY: event.deltaY * pixels, modifiers: readModifiers(event),
    });
  }, { passive: false });
}
