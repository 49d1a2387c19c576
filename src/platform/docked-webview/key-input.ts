import type { ViewInputEvent, ViewModifiers } from "#common/operations/docked-view-operations.ts";

export type KeyInput = Extract<ViewInputEvent, { key: string }>;

/** A key that the owner pressed or let go, as the page shall see it. */
export function toKeyInput(event: KeyboardEvent, isApple: boolean): KeyInput {
  const { key, code, keyCode, location, repeat } = event;
  const modifiers = readModifiers(event);
  const isCharacter = key.length === 1;
  // These only chose the character: with them the page would take it for a shortcut.
  if (isCharacter && event.getModifierState("AltGraph")) modifiers.control = modifiers.alt = false;
  if (isCharacter && isApple && !modifiers.control && !modifiers.meta) modifiers.alt = false;
  return { type: event.type === "keyup" ? "keyUp" : "keyDown", key, code, keyCode, location, isRepeat: repeat, modifiers };
}

export function readModifiers(event: Pick<MouseEvent, "shiftKey" | "ctrlKey" | "altKey" | "metaKey">): ViewModifiers {
  return { shift: event.shiftKey, control: event.ctrlKey, alt: event.altKey, meta: event.metaKey };
}

export const noModifiers: ViewModifiers = { shift: false, control: false, alt: false, meta: false };
