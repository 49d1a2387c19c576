import { findFocus, isTextField, selectRange } from "../text-fields.ts";
import { makeRoomAmongNodes } from "./room-among-nodes.ts";
import { makeRoomInText } from "./room-in-text.ts";

/**
 * With the cursor in a field: selects what a new text takes the place of, where that isn't all of it. An answer goes where the
 * page has left room for it, beside the mail that is quoted and the signature. What `isAdded` goes to the end. False when the
 * text replaces what stands there as a whole.
 */
export function makeRoom(isAdded: boolean): boolean {
  const field = findFocus();
  // Ctrl+A in an empty part of an editor selects all the others.
  if (isEmpty(field)) return true;
  if (isTextField(field)) {
    const range = field.localName === "textarea" ? makeRoomInText(field as HTMLTextAreaElement) : null;
    const [start, end] = range ?? [field.value.length, field.value.length];
    if (!range && !isAdded) return false;
    // Fields such as those for e-mail addresses have no place that a script could choose.
    if (field.selectionStart !== null) field.setSelectionRange(isAdded ? end : start, end);
    return true;
  }
  if (!(field instanceof HTMLElement) || !field.isContentEditable) return false;
  const range = makeRoomAmongNodes(field);
  if (!range && !isAdded) return false;
  const chosen = range ?? document.createRange();
  if (!range) chosen.selectNodeContents(field.lastElementChild ?? field);
  if (isAdded) chosen.collapse(false);
  selectRange(chosen, field);
  return true;
}

function isEmpty(field: Element | null): boolean {
  if ((field as HTMLTextAreaElement | null)?.value === "") return true;
  return field instanceof HTMLElement && field.isContentEditable
    && !/[^\s\u200B\uFEFF]/.test(field.textContent) && !field.querySelector("img, hr, table");
}
