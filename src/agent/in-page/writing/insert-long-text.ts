import { findFocus } from "../text-fields.ts";

/** Of this length, it takes a plain field two seconds. */
const longestTyped = 20_000;

/**
 * Puts a long text where the cursor stands, as pasting does. Inserted like typed text, it would keep a rich editor busy for
 * minutes. False where that is the better way, as in a plain field, or where `isWithin` a paragraph the text would begin a new one.
 * `html` is the same text, formatted.
 */
export function insertLongText(text: string, isWithin = false, html = ""): boolean {
  const field = findFocus();
  if (field instanceof HTMLTextAreaElement && field.maxLength < 0 && !field.readOnly && text.length > longestTyped) {
    field.setRangeText(text, field.selectionStart, field.selectionEnd, "end");
    field.dispatchEvent(new InputEvent("input", { bubbles: true, inputType: "insertFromPaste", data: text }));
    return true;
  }
  if (!(field instanceof HTMLElement) || !field.isContentEditable || (isWithin && !html && /[^\s\uFEFF]/.test(field.textContent))) return false;
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", text);
  if (html) clipboardData.setData("text/html", html);
  // An editor that puts it in itself keeps the browser from doing so. In others, the old command makes paragraphs as Enter does.
  const isPasted = !field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  if (!isPasted && html) return document.execCommand("insertHTML", false, html);
  return isPasted || (text.length <= longestTyped && document.execCommand("insertText", false, text));
}
