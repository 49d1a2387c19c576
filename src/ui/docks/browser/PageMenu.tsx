/*
 * Turns a right click that a page reports into a context menu of the app. The click arrives as
 * data, so the component fires a `contextmenu` event of its own on an empty span inside
 * `ContextMenu`, at the same spot on the screen. `entriesFor` picks the entries by what was
 * clicked, and they act on the page's element, on the clipboard or through `onOpen`.
 */
import { useLayoutEffect, useRef } from "react";
import { copyText } from "#platform/copy-text.ts";
import type { DockedWebviewElement, DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { ContextMenu } from "../../kit/overlays/ContextMenu.tsx";
import type { MenuEntry } from "../../kit/overlays/menu-entries.tsx";
import { bugReportEntries } from "./bug-packet/bug-report-entries.ts";

type MenuRequest = DockedWebviewEvents["context-menu"];

interface PageMenuProps {
  request: MenuRequest;
  page: DockedWebviewElement;
  onOpen: (url: string) => void;
}

/** The menu of a right click in a page. */
export function PageMenu({ request, page, onOpen }: PageMenuProps) {
  const spot = useRef<HTMLSpanElement>(null);
  // Fires before the browser paints, and again for each new request, so a second right click opens
  // the menu at its own place.
  useLayoutEffect(() => {
    const { left, top } = page.getBoundingClientRect();
    const { scale } = page.fittedPage;
    // The request counts in the page's own pixels, the event in those of the window. With the page
    // at left 200 and a scale of 0.5, an x of 300 becomes 200 + 300 * 0.5 = 350.
    const place = { clientX: left + request.x * scale, clientY: top + request.y * scale };
    // It has to bubble, because the listener sits around the span and not on it.
    spot.current?.dispatchEvent(new MouseEvent("contextmenu", { ...place, bubbles: true, cancelable: true }));
  }, [page, request]);

  return (
    <ContextMenu entries={entriesFor(request, page, onOpen)}>
      <span ref={spot} />
    </ContextMenu>
  );
}

function entriesFor({ linkUrl, selectedText, isEditable }: MenuRequest, page: DockedWebviewElement, onOpen: (url: string) => void): MenuEntry[] {
  const copy = (text: string) => void copyText(text);
  const link: MenuEntry[] = [
    { label: "Open the link in a new tab", onSelect: () => onOpen(linkUrl) },
    { label: "Copy the link's address", onSelect: () => copy(linkUrl) },
    "line",
  ];
  const text: MenuEntry[] = [
    { label: "Copy", isDisabled: !selectedText, onSelect: () => copy(selectedText) },
    { label: "Select all", onSelect: () => void page.executeJavaScript("document.execCommand('selectAll')") },
  ];
  const writing: MenuEntry[] = [
    {
      label: "Cut",
      isDisabled: !selectedText,
      // What could not be copied stays.
      onSelect: () => void copyText(selectedText).then(() => {
        // A key press, down and up, removes the selection in the page as if the owner had pressed
        // Delete.
        page.sendInputEvent({ type: "keyDown", keyCode: "Delete" });
        page.sendInputEvent({ type: "keyUp", keyCode: "Delete" });
      }),
    },
    { label: "Paste", onSelect: () => void navigator.clipboard.readText().then((pasted) => page.insertText(pasted)) },
  ];
  const history: MenuEntry[] = [
    "line",
    { label: "Back", isDisabled: !page.canGoBack(), onSelect: () => void page.goBack() },
    { label: "Forward", isDisabled: !page.canGoForward(), onSelect: () => void page.goForward() },
    { label: "Reload", onSelect: () => void page.reload() },
  ];
  // `link` ends with a line and `history` begins with one, so the separators come and go with
  // their groups. A link in plain text gives the link entries, Copy and Select all, the history
  // and the bug report.
  return [...(linkUrl ? link : []), ...(isEditable ? writing : []), ...text, ...history, "line", ...bugReportEntries(page)];
}
