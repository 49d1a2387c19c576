/*
 * Turns a key event of a docked view into the request that the browser's debugging protocol takes.
 * A release needs only the common fields; a press is sent either as an editing command on a Mac,
 * as text, or as a bare key. `modifierBits` also serves callers that send mouse events.
 */
import type { Protocol } from "devtools-protocol";
import type { ViewInputEvent, ViewModifiers } from "#common/operations/docked-view-operations.ts";

export type KeyEvent = Extract<ViewInputEvent, { type: "keyDown" | "keyUp" }>;

export function modifierBits({ alt, control, meta, shift }: ViewModifiers): number {
  // Each modifier has its own bit, so sums stay unambiguous: control with shift gives 2 + 8 = 10.
  return Number(alt) + 2 * Number(control) + 4 * Number(meta) + 8 * Number(shift);
}

/** A key as the browser wants it, so that it writes, moves the caret and works as a shortcut. */
export function toBrowserKey(event: KeyEvent, platform = process.platform): Protocol.Input.DispatchKeyEventRequest {
  const { key, code, keyCode, location, isRepeat, modifiers } = event;
  // Location 3 is the number pad. The protocol has a flag of its own for that, and its `location`
  // tells only left from right, so 3 becomes 0 there.
  const common = {
    key, code,
    windowsVirtualKeyCode: keyCode,
    modifiers: modifierBits(modifiers),
    autoRepeat: isRepeat,
    isKeypad: location === 3,
    location: location === 3 ? 0 : location,
  };
  if (event.type === "keyUp") return { ...common, type: "keyUp" };
  const command = platform === "darwin" ? appleCommand(event) : undefined;
  if (command) return { ...common, type: "rawKeyDown", commands: [command] };
  // Without text, the press is sent as `rawKeyDown`, which writes nothing but still reaches the
  // page as a key.
  const text = textOf(event);
  return text ? { ...common, type: "keyDown", text } : { ...common, type: "rawKeyDown" };
}

function textOf({ key, modifiers }: KeyEvent): string {
  if (key === "Enter") return "\r";
  // Spreading counts code points, so an emoji of two UTF-16 units is still one character, while
  // names such as "Shift" or "ArrowLeft" give no text.
  const isCharacter = [...key].length === 1;
  return isCharacter && !modifiers.control && !modifiers.alt && !modifiers.meta ? key : "";
}

/**
 * On a Mac the system turns keys into editing commands before a browser sees them, and these keys come past it.
 * Elsewhere the browser knows the shortcuts itself.
 */
const appleCommands: Partial<Record<string, string>> = {
  "meta+a": "selectAll", "meta+c": "copy", "meta+x": "cut", "meta+v": "paste", "meta+z": "undo", "meta+shift+z": "redo",
  "meta+backspace": "deleteToBeginningOfLine", "alt+backspace": "deleteWordBackward", "alt+delete": "deleteWordForward",
};
/**
 * Shift is left out of these names, because `appleCommand` turns a move with shift into its
 * selecting variant.
 */
const appleCaretMoves: Partial<Record<string, string>> = {
  arrowleft: "moveLeft", arrowright: "moveRight", arrowup: "moveUp", arrowdown: "moveDown",
  "alt+arrowleft": "moveWordLeft", "alt+arrowright": "moveWordRight",
  "alt+arrowup": "moveParagraphBackward", "alt+arrowdown": "moveParagraphForward",
  "meta+arrowleft": "moveToLeftEndOfLine", "meta+arrowright": "moveToRightEndOfLine",
  "meta+arrowup": "moveToBeginningOfDocument", "meta+arrowdown": "moveToEndOfDocument",
};

function appleCommand({ key, modifiers }: KeyEvent): string | undefined {
  if (modifiers.control) return undefined;
  // The order meta, alt, shift has to match the spelling of the names in both tables.
  const held = `${modifiers.meta ? "meta+" : ""}${modifiers.alt ? "alt+" : ""}`;
  const name = key.toLowerCase();
  // Alt, shift and ArrowLeft look up "alt+arrowleft" and give "moveWordLeftAndModifySelection".
  // Meta, shift and "Z" find no move and go on to "meta+shift+z", which is "redo".
  const move = appleCaretMoves[held + name];
  if (move) return modifiers.shift ? `${move}AndModifySelection` : move;
  return appleCommands[`${held}${modifiers.shift ? "shift+" : ""}${name}`];
}
