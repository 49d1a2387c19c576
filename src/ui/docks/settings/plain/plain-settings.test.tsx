// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import { updateSettings } from "#settings/settings-store.ts";
import { KitRoot } from "../../../kit/KitRoot.tsx";
import { PlainSettings } from "./PlainSettings.tsx";

// React looks for this global and warns about updates in `act` where it is missing.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("asks for a model for second opinions only beside its provider, and shows one that is there", async () => {
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  await act(async () => root.render(<KitRoot><PlainSettings tab="assistant" /></KitRoot>));
  // Stores both fields in one update and, once React has rendered again, tells whether the row for
  // the model is on the page.
  const asksAfter = async (surgicalReviewerProvider: string, surgicalReviewerModel: string) => {
    await act(() => updateSettings((settings) => ({ ...settings, surgicalReviewerProvider, surgicalReviewerModel })));
    return page.textContent.includes("Model for second opinions");
  };
  // With the settings untouched, the row for the provider is there and the one for its model is
  // held back by `isOfUse`.
  expect(page.textContent).toContain("Whose second opinion");
  expect(page.textContent).not.toContain("Model for second opinions");
  // A named provider is reason enough for the row. Under “auto_byok” only a stored model brings it
  // up, so that the owner can still see and empty it.
  expect(await asksAfter("claude", "")).toBe(true);
  expect(await asksAfter("auto_byok", "")).toBe(false);
  expect(await asksAfter("auto_byok", "sonnet")).toBe(true);
  await act(async () => root.unmount());
});
