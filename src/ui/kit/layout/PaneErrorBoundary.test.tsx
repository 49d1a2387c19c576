// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { webGlSafeMode } from "#platform/web-gl.ts";
import { PaneErrorBoundary } from "./PaneErrorBoundary.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("shows what failed, and builds the pane anew without 3D", async () => {
  // The boundary logs what it catches, and so does React; both would clutter the test's output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  const Picture = () => {
    // Fails at every drawing until safe mode is on, so that building anew can't help by itself.
    if (!webGlSafeMode.getState()) throw new Error("The card is gone.");
    return "A flat picture";
  };
  const container = document.body.appendChild(document.createElement("div"));
  const root = createRoot(container);
  await act(async () => root.render(<PaneErrorBoundary paneName="Stage" isWebGlSurface><Picture /></PaneErrorBoundary>));
  expect(container.textContent).toContain("The card is gone.");
  // Looks the buttons up at each press, so that none is kept from an earlier drawing.
  const press = (index: number) => act(async () => container.querySelectorAll("button")[index]?.click());
  // The plain reset: the picture is built again, throws again, and the note is back.
  await press(0);
  expect(container.textContent).toContain("Stage · Isolated Recovery");
  // The second button is there only because of `isWebGlSurface`. It turns safe mode on and then
  // resets, so this time the picture stands and the note is gone.
  await press(1);
  expect(container.textContent).toBe("A flat picture");
  await act(async () => root.unmount());
});
