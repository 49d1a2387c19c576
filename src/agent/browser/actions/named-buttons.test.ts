import { expect, it } from "vitest";
import { noteWordOrigins } from "#conversation/limits/word-origins.ts";
import { tellNamedButtons } from "./named-buttons.ts";

noteWordOrigins("chat", "https://shop.test/#elements", '#1 link "Green tea"\n#2 link "Black tea"\n#3 button "Continue"\n#4 button "Save"');
const tabs = [{ url: "https://shop.test/report" }] as never;

it.each<[string, boolean, string]>([
  ['Please press "Continue" in the browser, then I can read it.', true, "“Continue” at shop.test"],
  ["Please press Continue, then I can read it.", true, "“Continue”"],
  ["The report waits. Press **continue** in the page.", false, "“Continue”"],
  ["I pressed “Save”, and the price is saved.", false, ""],
  ["Shall I continue with Green tea or Black tea?", true, ""],
])("says that nobody has checked a button to which the owner is sent: %s", (text, isQuestion, told) => {
  const note = tellNamedButtons({ tabs }, "chat", { text, isQuestion, steps: ['click "Save"'] });
  if (told) expect(note).toContain(told);
  else expect(note).toBe("");
});

it("says nothing of the button with which he signs in himself", () => {
  const told = { text: 'Please sign in there, and press "Continue".', isQuestion: true, steps: [] };
  expect(tellNamedButtons({ tabs }, "chat", { ...told, signInButton: "Continue" })).toBe("");
  expect(tellNamedButtons({ tabs }, "chat", { ...told, signInButton: "Sign in" })).not.toBe("");
});
