// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { setExecutionMode } from "./execution-mode.ts";

// Clearing the module registry makes the next import run the module's top level again, so the mode
// can only come from what windowStore kept.
it("stays read-only when the page loads anew", async () => {
  setExecutionMode("plan");
  vi.resetModules();
  const reloaded = await import("./execution-mode.ts");
  expect(reloaded.getExecutionMode()).toBe("plan");
  reloaded.setExecutionMode("act");
  vi.resetModules();
  expect((await import("./execution-mode.ts")).getExecutionMode()).toBe("act");
});
