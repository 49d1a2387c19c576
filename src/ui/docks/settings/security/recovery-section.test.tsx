// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import type { RecoveryOperations } from "#common/operations/recovery-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { KitRoot } from "../../../kit/KitRoot.tsx";
import { downloadText } from "../../../kit/download-text.ts";
import { RecoverySection } from "./RecoverySection.tsx";

// Vitest moves this above the imports, so the component gets the mock as well and the downloads
// can be counted.
vi.mock("../../../kit/download-text.ts", () => ({ downloadText: vi.fn() }));
// Tells React that this environment supports act; without it React warns about each use.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

// All three exports run in one mounted component, so the "✅" of the first is still on the page
// when the second fails.
it("never shows a kit as saved that wasn't, whatever became of the one before", async () => {
  const exportRecoveryBundle = vi.fn<RecoveryOperations["exportRecoveryBundle"]>();
  setShellBridge({ exportRecoveryBundle } as unknown as ShellBridge);
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  await act(async () => root.render(<KitRoot><RecoverySection /></KitRoot>));
  // Types the passphrase anew each time, because a successful export empties the field and the
  // button is disabled without one.
  const saveKit = async () => {
    const field = page.querySelector<HTMLInputElement>("input:not([type=file])") ?? expect.fail("There is no field for the passphrase.");
    // React keeps track of values set on the element itself and would ignore the event as no
    // change. The prototype's setter goes past that.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(field, "green tea at four");
    await act(async () => field.dispatchEvent(new Event("input", { bubbles: true })));
    await act(async () => [...page.querySelectorAll("button")].find(({ textContent }) => textContent === "Save a recovery kit")?.click());
    return page.querySelector("output")?.textContent;
  };

  exportRecoveryBundle.mockResolvedValueOnce({ ok: true, bundleJson: "{}" });
  expect(await saveKit()).toMatch(/^✅/);
  exportRecoveryBundle.mockRejectedValueOnce(new Error("The connection is gone."));
  expect(await saveKit()).toBe("❌ It wasn't finished: The connection is gone.");
  // Claims success but brings no bundle, which must not count as saved.
  exportRecoveryBundle.mockResolvedValueOnce({ ok: true });
  expect(await saveKit()).toBe("❌ Export failed: Unknown error");
  // Only the first export may have produced a file.
  expect(downloadText).toHaveBeenCalledOnce();
  await act(async () => root.unmount());
});
