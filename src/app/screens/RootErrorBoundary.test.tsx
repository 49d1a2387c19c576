// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { RootErrorBoundary } from "./RootErrorBoundary.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("draws the studio again after a failure, without a reload", async () => {
  // React reports an error on the console even when a boundary catches it, which would clutter the
  // test's output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  let isBroken = true;
  function Studio() {
    if (isBroken) throw new Error("No room for the dock");
    return "The studio";
  }
  const page = document.createElement("div");
  await act(async () => createRoot(page).render(<RootErrorBoundary><Studio /></RootErrorBoundary>));
  expect(page.textContent).toContain("No room for the dock");
  // Mended before the click: recovery draws the same children again, and they would throw once
  // more.
  isBroken = false;
  await act(async () => page.querySelector("button")?.click());
  expect(page.textContent).toBe("The studio");
});
