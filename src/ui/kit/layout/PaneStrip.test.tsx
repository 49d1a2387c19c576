// @vitest-environment happy-dom
import { act, useState } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it } from "vitest";
import { PaneStrip } from "./PaneStrip.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * Keeps the width as a real parent does, so that each resize comes back as `size`. With
 * `grows="left"`, going left makes it wider.
 */
function Dock() {
  const [width, setWidth] = useState(400);
  return <PaneStrip label="Width of the dock" grows="left" size={width} min={380} max={500} onResize={setWidth} />;
}

let root: Root;
let strip: Element;

beforeEach(async () => {
  const container = document.body.appendChild(document.createElement("div"));
  root = createRoot(container);
  await act(async () => root.render(<Dock />));
  strip = container.children[0] ?? container;
});

afterEach(() => act(async () => root.unmount()));

/**
 * `act` waits until React has drawn what the event changed, so the next line can read the result.
 */
const send = (event: Event) => act(async () => void strip.dispatchEvent(event));
/**
 * React listens at its root, so an event must bubble to reach `onPointerDown`. The moves and the
 * end of the drag are heard on the strip itself.
 */
const pointer = (type: string, clientX: number) => send(new PointerEvent(type, { clientX, pointerId: 1, bubbles: true }));
const press = (key: string) => send(new KeyboardEvent("keydown", { key, bubbles: true }));
const width = () => Number(strip.getAttribute("aria-valuenow"));
const isResizing = () => "resizing" in document.documentElement.dataset;

it("follows the pointer from where the drag began, within the bounds", async () => {
  await pointer("pointerdown", 700);
  expect(isResizing()).toBe(true);
  await pointer("pointermove", 690);
  // Measured from the press at 700 and the 400 noted then: 400 + 50 = 450. Were it added to the
  // 410 of the move before, this would give 460.
  await pointer("pointermove", 650);
  expect(width()).toBe(450);
  // 600 to the left would make 1000, which is cut to the greatest width.
  await pointer("pointermove", 100);
  expect(width()).toBe(500);

  await pointer("lostpointercapture", 100);
  expect(isResizing()).toBe(false);
  // The listener is gone with the capture; otherwise this move would set 410.
  await pointer("pointermove", 690);
  expect(width()).toBe(500);
});

it("moves by the arrow keys of its own direction", async () => {
  await press("ArrowLeft");
  expect(width()).toBe(416);
  // Up and down have no step on this axis, so the width stays at 400 + 16.
  await press("ArrowUp");
  expect(width()).toBe(416);
  await press("ArrowRight");
  await press("ArrowRight");
  // Two steps back: 416 - 32 = 384, still above the least width of 380.
  expect(width()).toBe(384);
});

it("frees the page when it vanishes in the middle of a drag", async () => {
  await pointer("pointerdown", 700);
  // No `lostpointercapture` is sent here, so it is the hook's cleanup that must take the mark off
  // the page.
  await act(async () => root.render(null));
  expect(isResizing()).toBe(false);
});
