/*
 * Prints a Markdown text as a web page of its own. `letterPage` builds the whole HTML document,
 * and `printLetter` loads it into a frame without size, prints that frame and takes it away
 * afterwards.
 */
import { escapeHtml } from "#common/text/escape-html.ts";
import { markdownToHtml } from "./markdown-to-html.ts";

/** A document that any browser shows and prints: no phone has a program for Markdown. */
export function letterPage(name: string, markdown: string): string {
  // The name is escaped since it lands in HTML; "Plan.MD" gives the title "Plan".
  return `<!doctype html><html><head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${escapeHtml(name.replace(/\.md$/i, ""))}</title>
<style>body { max-width: 42rem; margin: 2rem auto; padding: 0 1rem; font: 16px/1.6 system-ui, sans-serif; color: #111; background: #fff } table { border-collapse: collapse } th, td { padding: 4px 8px }</style></head>
<body>${markdownToHtml(markdown)}</body></html>`;
}

export function printLetter(name: string, markdown: string): void {
  const frame = document.createElement("iframe");
  frame.style.cssText = "position:fixed;width:0;height:0;border:0";
  frame.srcdoc = letterPage(name, markdown);
  // Printing waits for the load, as before it the frame has no letter to print.
  frame.onload = () => {
    // The frame must outlive the print dialog, so it goes only on "afterprint".
    frame.contentWindow?.addEventListener("afterprint", () => frame.remove());
    frame.contentWindow?.print();
  };
  // A frame loads only once it stands in the document, so the handler above is set in time.
  document.body.append(frame);
}
