// @vitest-environment happy-dom
import { describe, expect, it } from "vitest";
import { toKeyInput } from "./key-input.ts";
import { routeKey } from "./key-route.ts";

/** Written as "Ctrl+Shift+c"; AltGr comes with the modifiers that Windows adds to it. */
function pressed(keys: string): KeyboardEvent {
  // Splits only at a plus that something follows, so the plus key itself survives: "Ctrl++"
  // becomes "Ctrl" and "+".
  const parts = keys.split(/\+(?=.)/);
  const key = parts.pop() ?? "";
  const isAltGraph = parts.includes("AltGr");
  const event = new KeyboardEvent("keydown", {
    key,
    shiftKey: parts.includes("Shift"),
    ctrlKey: parts.includes("Ctrl") || isAltGraph,
    altKey: parts.includes("Alt") || isAltGraph,
    metaKey: parts.includes("Cmd"),
  });
  // The flags above can't express AltGr, so the event answers for it here; toKeyInput asks for no
  // other name.
  event.getModifierState = (name) => name === "AltGraph" && isAltGraph;
  return event;
}

describe("routeKey", () => {
  // The second column is the route without a Mac, the third the one on a Mac, where Cmd takes the
  // place of Ctrl in most chords. AltGr+q arrives with Ctrl and Alt both set: only the check for
  // Alt keeps it from counting as the browser's Ctrl+q.
  it.each([
    ["a", "page", "page"],
    ["Tab", "page", "page"],
    ["Ctrl+c", "page", "page"],
    ["Cmd+c", "page", "page"],
    ["Ctrl+v", "text-field", "page"],
    ["Cmd+v", "page", "text-field"],
    ["Shift+Insert", "text-field", "text-field"],
    ["Dead", "text-field", "text-field"],
    ["F6", "leave", "leave"],
    ["F12", "browser", "browser"],
    ["Ctrl+Tab", "browser", "browser"],
    ["Ctrl+t", "browser", "page"],
    ["Ctrl+Shift+I", "browser", "page"],
    ["Ctrl+i", "page", "page"],
    ["Ctrl++", "browser", "page"],
    ["AltGr+q", "page", "page"],
    ["Ctrl+r", "reload", "page"],
    ["F5", "reload", "reload"],
    ["Alt+ArrowLeft", "back", "page"],
    ["Cmd+]", "page", "forward"],
  ])("%s goes to %s, on a Mac to %s", (keys, route, routeOnMac) => {
    expect(routeKey(pressed(keys), false)).toBe(route);
    expect(routeKey(pressed(keys), true)).toBe(routeOnMac);
  });

  // Enter alone would go to the page. The composing check has to come before the others.
  it("leaves what an input method composes to the text field", () => {
    const event = new KeyboardEvent("keydown", { key: "Enter", isComposing: true });
    expect(routeKey(event, false)).toBe("text-field");
  });
});

// Modifiers that only helped to choose a character are dropped. ArrowLeft is no single character,
// so Alt stays even on a Mac, and so it does for Alt+f elsewhere.
it.each([
  ["AltGr+@", false, { control: false, alt: false }],
  ["Alt+å", true, { control: false, alt: false }],
  ["Alt+f", false, { control: false, alt: true }],
  ["Alt+ArrowLeft", true, { control: false, alt: true }],
  ["Ctrl+c", false, { control: true, alt: false }],
])("%s reaches the page with the modifiers that mean something (Mac: %s)", (keys, isApple, modifiers) => {
  expect(toKeyInput(pressed(keys), isApple)).toMatchObject({ modifiers });
});
