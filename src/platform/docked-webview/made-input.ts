/*
 * Translates input that a program sends into the events that the host takes. Mouse and wheel
 * events keep their own fields and gain those that a program leaves out. Typed text travels in two
 * ways: plain characters come through as text from "char", while named keys and shortcuts become
 * key events. Each way answers null for what the other one brings, so nothing is entered twice.
 */
import type { ViewInputEvent, ViewModifiers } from "#common/operations/docked-view-operations.ts";
import type { PageInputEvent } from "./docked-webview-element.ts";
import { noModifiers, type KeyInput } from "./key-input.ts";

const keyCodes: Partial<Record<string, number>> = {
  Backspace: 8, Tab: 9, Enter: 13, Escape: 27, PageUp: 33, PageDown: 34, End: 35, Home: 36,
  ArrowLeft: 37, ArrowUp: 38, ArrowRight: 39, ArrowDown: 40, Delete: 46,
};

/** A key that nobody pressed: the named ones, letters and digits. */
export function madeKeyInput(type: KeyInput["type"], key: string, modifiers: ViewModifiers = noModifiers): KeyInput {
  if (key === "Space") return { type, key: " ", code: key, keyCode: 32, location: 0, isRepeat: false, modifiers };
  const upper = key.toUpperCase();
  const isLetter = /^[A-Z]$/.test(upper);
  // "a" gives KeyA and 65, "5" gives Digit5 and 53. A named key is its own code, and one that the
  // table lacks, such as F5, gets the key code 0.
  const code = isLetter ? `Key${upper}` : /^[0-9]$/.test(key) ? `Digit${key}` : key;
  const keyCode = keyCodes[key] ?? (key.length === 1 ? upper.charCodeAt(0) : 0);
  return { type, key: isLetter && !modifiers.shift ? key.toLowerCase() : key, code, keyCode, location: 0, isRepeat: false, modifiers };
}

/** Puts what a program sends into the words of the host; null for what the page gets in another way. */
export function toViewInput(event: PageInputEvent): ViewInputEvent | null {
  switch (event.type) {
    case "mouseEnter":
    case "mouseMove":
      return { ...event, type: "mouseMove", button: "none", heldButtons: 0, clickCount: 0, modifiers: noModifiers };
    case "mouseDown":
    case "mouseUp": {
      const { button = "left", clickCount = 1 } = event;
      // One bit for each button, as in `buttons` of a DOM mouse event. After a release none counts
      // as held.
      const heldButtons = event.type === "mouseUp" ? 0 : { left: 1, right: 2, middle: 4 }[button];
      return { ...event, button, clickCount, heldButtons, modifiers: noModifiers };
    }
    case "mouseWheel":
      return { ...event, type: "wheel", modifiers: noModifiers };
    case "char":
      // The key itself has already brought what such a character does.
      return /[\r\n\t\b]/.test(event.keyCode) ? null : { type: "insertText", text: event.keyCode };
    case "keyDown":
    case "keyUp": {
      const held = event.modifiers ?? [];
      const modifiers = {
        shift: held.includes("shift"), control: held.includes("control"), alt: held.includes("alt"), meta: held.includes("meta"),
      };
      // Shift doesn't count here: Shift with "A" is still text and is left to "char", but Control
      // with "c" goes on as a key.
      const isPlainCharacter = event.keyCode.length === 1 && !modifiers.control && !modifiers.alt && !modifiers.meta;
      return isPlainCharacter ? null : madeKeyInput(event.type, event.keyCode, modifiers);
    }
  }
}
