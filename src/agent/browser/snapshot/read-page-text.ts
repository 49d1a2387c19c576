export interface PageText {
  url: string;
  title: string;
  text: string;
  /** With which the site answered; 0 when unknown. */
  httpStatus: number;
}

/**
 * Runs in the page: what a person can read there, with the parts that have a document of their own behind the rest.
 * Of a page that is longer than that, it gives the text from the view on.
 */
export function readPageText(longestText: number): PageText {
  const pieces: { text: string; isAbove: boolean }[] = [];

  const readElement = (element: HTMLElement, frameTop: number) => {
    const hasOwnText = [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim());
    const isInline = getComputedStyle(element).display.startsWith("inline");
    if ((element.textContent?.length ?? 0) > 600 && element.childElementCount > 0 && !hasOwnText && !isInline) {
      for (const child of element.children) readVisible(child, frameTop);
      return;
    }
    const text = element.innerText.replace(/[^\S\n]+/g, " ").replace(/ ?\n ?/g, "\n").replace(/\n{3,}/g, "\n\n").trim();
    if (text) pieces.push({ text, isAbove: element.getBoundingClientRect().bottom + frameTop <= 0 });
  };
  // By its members: an element of a frame is none of this window's classes.
  const readVisible = (element: Element, frameTop: number) => {
    if ("innerText" in element && element.checkVisibility()) readElement(element as HTMLElement, frameTop);
  };
  const readInside = (root: Document | ShadowRoot, frameTop: number) => {
    for (const element of root.querySelectorAll("*")) {
      if (element.shadowRoot) {
        for (const child of element.shadowRoot.children) readVisible(child, frameTop);
        readInside(element.shadowRoot, frameTop);
      }
      // Null for the pages of other sites.
      const frame = element.localName === "iframe" ? (element as HTMLIFrameElement).contentDocument : null;
      if (!frame?.body || !element.checkVisibility()) continue;
      const top = frameTop + element.getBoundingClientRect().top;
      readVisible(frame.body, top);
      readInside(frame, top);
    }
  };
  if (document.body) readVisible(document.body, 0);
  readInside(document, 0);

  const whole = pieces.map((piece) => piece.text).join("\n");
  const [arrival] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  const page = { url: location.href, title: document.title, httpStatus: arrival?.responseStatus ?? 0 };
  if (whole.length <= longestText) return { ...page, text: whole };
  const start = Math.max(0, pieces.findIndex(({ isAbove }) => !isAbove));
  const rest = pieces.slice(start).map((piece) => piece.text).join("\n");
  const above = start > 0 ? "(Scroll up for the text above.)\n" : "";
  const below = rest.length > longestText ? "\n(Scroll down for the text below.)" : "";
  return { ...page, text: above + rest.slice(0, longestText) + below };
}
