import { columnNameOf } from "./column-names.ts";
import { findFocus } from "./text-fields.ts";

/** What a field is called by what is around it: its column, or the frame that it fills; "" for other elements. */
export function nameAround(element: Element): string {
  if (element.localName === "body") return frameElement?.getAttribute("title") ?? frameElement?.getAttribute("aria-label") ?? "";
  // A field of a table mostly has no name of its own.
  return element.matches("input, textarea, select") ? columnNameOf(element) : "";
}

/** Whether what is typed goes there. */
export function hasCursor(field: Element): boolean {
  const takesText = field.matches("input:not([type=checkbox], [type=radio], [type=button], [type=submit], [type=file]), textarea") || (field as HTMLElement).isContentEditable;
  return takesText && document.hasFocus() && findFocus() === field;
}

/** What to do about something that lies over the page, such as the calendar of a field; "" for nothing in particular. */
export function howToUncover(): string {
  const focus = findFocus();
  return focus && (hasCursor(focus) || focus.localName === "iframe") ? ' Where the field with the cursor has opened it, press_key "Tab" closes it.' : "";
}
