import type { ViewInputEvent } from "#common/operations/docked-view-operations.ts";
import { noModifiers } from "./key-input.ts";

/** Where the owner's fingers have enlarged the studio, one of them gets to what is beside the screen. */
export const touchLook = new CSSStyleSheet();
const adaptTouch = () => {
  const isEnlarged = (visualViewport?.scale ?? 1) > 1.01;
  touchLook.replaceSync(`.surface { touch-action: ${isEnlarged ? "pan-x " : ""}pinch-zoom; }`);
};
adaptTouch();
visualViewport?.addEventListener("resize", adaptTouch);

const longPressMs = 500;
/** A finger never rests exactly on one point. */
const slackPixels = 10;
/** What of the speed is left after each millisecond. */
const glide = 0.996;
const slowestGlide = 0.05;

interface Finger {
  id: number;
  x: number;
  y: number;
  time: number;
  speedX: number;
  speedY: number;
  isScrolling: boolean;
  longPress: number;
}

/** A finger taps, scrolls with momentum, and asks for the context menu by resting. The page sees a mouse. */
export function connectTouch(surface: HTMLElement, send: (event: ViewInputEvent) => void): void {
  let finger: Finger | null = null;
  let gliding = 0;

  const click = (button: "left" | "right", { x, y }: Finger) => {
    const common = { x, y, clickCount: 1, modifiers: noModifiers };
    send({ type: "mouseMove", ...common, button: "none", heldButtons: 0, clickCount: 0 });
    send({ type: "mouseDown", ...common, button, heldButtons: button === "left" ? 1 : 2 });
    send({ type: "mouseUp", ...common, button, heldButtons: 0 });
  };
  const scroll = ({ x, y }: Finger, deltaX: number, deltaY: number) =>
    send({ type: "wheel", x, y, deltaX, deltaY, modifiers: noModifiers });

  surface.addEventListener("pointerdown", (event) => {
    cancelAnimationFrame(gliding);
    if (event.pointerType !== "touch") return;
    // Else the browser makes a mouse of the finger by itself, too late and without scrolling.
    event.preventDefault();
    if (!event.isPrimary) return;
    const touched: Finger = {
      id: event.pointerId, x: event.offsetX, y: event.offsetY, time: event.timeStamp,
      speedX: 0, speedY: 0, isScrolling: false,
      longPress: window.setTimeout(() => {
        finger = null;
        click("right", touched);
      }, longPressMs),
    };
    finger = touched;
  });

  surface.addEventListener("pointermove", (event) => {
    if (finger?.id !== event.pointerId) return;
    const [deltaX, deltaY] = [finger.x - event.offsetX, finger.y - event.offsetY];
    if (!finger.isScrolling && Math.hypot(deltaX, deltaY) < slackPixels) return;
    const elapsed = Math.max(1, event.timeStamp - finger.time);
    clearTimeout(finger.longPress);
    scroll(finger, deltaX, deltaY);
    Object.assign(finger, {
      isScrolling: true, x: event.offsetX, y: event.offsetY, time: event.timeStamp,
      speedX: deltaX / elapsed, speedY: deltaY / elapsed,
    });
  });

  surface.addEventListener("pointerup", (event) => {
    if (finger?.id !== event.pointerId) return;
    clearTimeout(finger.longPress);
    const hasStopped = event.timeStamp - finger.time > 100;
    if (!finger.isScrolling) click("left", finger);
    else if (!hasStopped) glideOn(finger, performance.now());
    finger = null;
  });

  surface.addEventListener("pointercancel", () => {
    clearTimeout(finger?.longPress);
    finger = null;
  });

  function glideOn(thrown: Finger, before: number): void {
    gliding = requestAnimationFrame((now) => {
      const elapsed = now - before;
      scroll(thrown, thrown.speedX * elapsed, thrown.speedY * elapsed);
      const rest = glide ** elapsed;
      const next = { ...thrown, speedX: thrown.speedX * rest, speedY: thrown.speedY * rest };
      if (Math.hypot(next.speedX, next.speedY) > slowestGlide) glideOn(next, now);
    });
  }
}
