/** `html` is for programs that show more than plain text. Rejects where the browser doesn't allow it. */
export async function copyText(text: string, html = ""): Promise<void> {
  // A phone that reaches the studio by http:// has no `navigator.clipboard`.
  if (!navigator.clipboard) return copySelected(text, html);
  if (!html || typeof ClipboardItem === "undefined") return navigator.clipboard.writeText(text);
  const as = (type: string, content: string) => ({ [type]: new Blob([content], { type }) });
  await navigator.clipboard.write([new ClipboardItem({ ...as("text/plain", text), ...as("text/html", html) })]);
}

function copySelected(text: string, html: string): void {
  const copied = (event: ClipboardEvent) => {
    event.clipboardData?.setData("text/plain", text);
    if (html) event.clipboardData?.setData("text/html", html);
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  // Some browsers copy nothing while nothing is selected.
  const mark = document.createElement("span");
  mark.textContent = text;
  mark.style.cssText = "position:fixed;top:0;opacity:0;white-space:pre;user-select:text;-webkit-user-select:text";
  document.body.append(mark);
  const selection = getSelection();
  const before = selection?.rangeCount ? selection.getRangeAt(0) : null;
  selection?.selectAllChildren(mark);
  addEventListener("copy", copied, { capture: true, once: true });
  const hasCopied = document.execCommand("copy");
  removeEventListener("copy", copied, { capture: true });
  mark.remove();
  selection?.removeAllRanges();
  if (before) selection?.addRange(before);
  if (!hasCopied) throw new Error("The browser did not allow copying.");
}
