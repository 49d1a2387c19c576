// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { KitRoot } from "../../../kit/KitRoot.tsx";
import { FieldServiceSection } from "./FieldServiceSection.tsx";

// Without this flag React warns that the environment isn't set up for `act`.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

// The point in "1.250" parts thousands, the one in "95.50" decimals. Empty text, zero and words
// give 185, and a negative rate ends at 1.
it.each([["250", 250], ["$95/hr", 95], ["95,- €", 95], ["1.250", 1250], ["95.50", 95.5], ["", 185], ["0", 185], ["a lot", 185], ["-5", 1]])("takes %j for a crew's rate as %d", async (typed, stored) => {
  // 90 is none of the expected rates, so a field that stores nothing fails in each case.
  await updateSettings((settings) => ({ ...settings, fieldServiceConfig: { enabled: false, defaultHourlyRateUsd: 90 } }));
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  await act(async () => root.render(<KitRoot><FieldServiceSection /></KitRoot>));
  const field = page.querySelector<HTMLInputElement>("[role=spinbutton]") ?? expect.fail("There is no field for the rate.");
  // React watches the element's own `value`. Setting it through the prototype goes round that, so
  // the event below counts as a change.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(field, typed);
  await act(async () => field.dispatchEvent(new Event("input", { bubbles: true })));
  // React's `onBlur` listens for `focusout`; a plain `blur` event would not reach it.
  await act(async () => field.dispatchEvent(new FocusEvent("focusout", { bubbles: true })));
  expect(loadSettings().fieldServiceConfig).toEqual({ enabled: false, defaultHourlyRateUsd: stored });
  await act(async () => root.unmount());
});
