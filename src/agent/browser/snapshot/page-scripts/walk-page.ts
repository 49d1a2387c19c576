import type { PageWorld } from "./page-world.ts";

/** Where a frame lies in its document, in that one's pixels. */
export interface FramePlace {
  x: number;
  y: number;
  /** Of the part that can be seen. */
  width: number;
  height: number;
  /** How large a pixel of the frame is. */
  scale: number;
  /** Whose page it shows, as far as the element says. */
  host: string;
}

export interface PageWalk {
  url: string;
  title: string;
  /** With which the site answered; 0 when unknown. */
  httpStatus: number;
  viewHeight: number;
  /** The text in the order of the page; a number stands for the frame that lies there. */
  parts: (string | number)[];
  frames: FramePlace[];
  /** `openClosedParts` tells. */
  mayHideParts: boolean;
}

/** Runs in the page after `walkPage`. Answers whether there is more to read now. */
export async function openClosedParts(): Promise<boolean> {
  const { daravorClosed = [], daravorOpenParts } = globalThis as PageWorld;
  return (await daravorOpenParts?.(daravorClosed)) ?? false;
}

/**
 * Runs in the page: what a person can read there, line by line and the cells of a row in one, and all that can be used.
 * Of a text that is longer than wanted, it gives what isn't above the view, which begins at `viewTop`.
 */
export function walkPage(longestText: number, viewTop: number): PageWalk {
  const world = globalThis as PageWorld;
  const { daravorSight: sight } = world;
  const usable = [
    "a[href]", "button", "input:not([type=hidden])", "select", "textarea", "summary", "[onclick]", "[contenteditable='']",
    "[contenteditable=true]", "[contenteditable=plaintext-only]",
    ...["button", "link", "checkbox", "radio", "tab", "menuitem", "menuitemcheckbox", "menuitemradio", "option", "switch", "combobox",
      "textbox", "searchbox", "slider", "spinbutton", "treeitem"].map((role) => `[role=${role}]`),
  ].join();
  const unread = new Set([
    "script", "style", "noscript", "template", "head", "title", "desc", "defs", "metadata", "input", "textarea", "select", "audio", "video",
    "canvas", "object", "embed",
  ]);
  const cells = new Set(["cell", "gridcell", "columnheader", "rowheader"]);
  const lines: { text: string | number; block: Element }[] = [];
  const found: Element[] = [];
  const frames: Element[] = [];
  const closed: Element[] = [];
  const draggable: Element[] = [];
  const places: FramePlace[] = [];
  let line = "";
  /** In the row that is being read; 0 outside of one. */
  let cellsRead = 0;
  let isInRow = false;
  /** Many pages show what lies below only to whoever scrolls there. */
  let hasMoreBelow = false;
  /** Of the text from the view on. What goes beyond the longest isn't shown, and needn't be judged. */
  let lengthFromView = 0;

  const endLine = (block: Element) => {
    if (isInRow) return void (line = line && `${line.trimEnd()} `);
    if (/[^|\s]/.test(line)) lines.push({ text: line.replace(/[|\s]+$/, ""), block });
    line = "";
  };
  const readText = (text: string, block: Element, style: CSSStyleDeclaration) => {
    const keepsLines = () => (style as CSSStyleDeclaration & { whiteSpaceCollapse: string }).whiteSpaceCollapse !== "collapse";
    if (isInRow || !text.includes("\n") || !keepsLines()) {
      const words = text.replace(/\s+/g, " ");
      line += !line || line.endsWith(" ") ? words.trimStart() : words;
      return;
    }
    const [first = "", ...more] = text.split("\n");
    line += first;
    for (const next of more) {
      endLine(block);
      line = next;
    }
  };
  const isAdvertisement = (frame: HTMLIFrameElement) => {
    const names = ["title", "aria-label", "name", "id"].map((name) => frame.getAttribute(name)).join(" ");
    return /\badvertisement\b|\bad content\b|google_ads_/i.test(names);
  };
  const noteFrame = (element: HTMLIFrameElement) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    // Smaller ones only count visitors.
    if (width < 24 || height < 16 || isAdvertisement(element)) return;
    const scale = width / (element.offsetWidth || width);
    endLine(element);
    lines.push({ text: frames.length, block: element });
    frames.push(element);
    places.push({
      x: left + element.clientLeft * scale, y: top + element.clientTop * scale, width, height, scale,
      host: URL.parse(element.src, location.href)?.host ?? "",
    });
  };
  /** A row whose cells are short enough to stand side by side; others hold the parts of a page. */
  const isRow = (element: Element, display: string, role: string | null) => {
    return (display === "table-row" || role === "row") && (element.textContent?.length ?? 0) < 800 && !element.querySelector("table, iframe");
  };

  const visit = (element: Element, cursorAround: string, block: Element, isAroundHidden: boolean) => {
    const name: unknown = element.localName;
    // A field named "localName" hides its form's own.
    const isForm = name === "form" || typeof name !== "string";
    if (!isForm && unread.has(name) && !element.matches(usable)) return;
    // Each property costs time, and pages have many elements.
    const style = getComputedStyle(element);
    const { display, visibility, cursor } = style;
    if (display === "none") return;
    const isShown = visibility === "visible";
    const role = isForm ? null : element.getAttribute("role");
    if (!isForm && isShown) {
      // Many pages make buttons of anything: the hand above it gives them away.
      const isHandled = cursor === "pointer" && cursorAround !== "pointer";
      const isReached = !isHandled && element.hasAttribute("tabindex") && element.matches(":not([tabindex='-1'])") && !element.querySelector(usable);
      if (name === "iframe" || name === "frame") return noteFrame(element as HTMLIFrameElement);
      // Its field may be hidden, so that the label is all there is to click.
      if (isHandled || element.matches(usable) || isReached || (name === "label" && (element as HTMLLabelElement).control)) found.push(element);
      if (element.getAttribute("draggable") === "true" || (/^(?:grab|move)$/.test(cursor) && cursor !== cursorAround)) draggable.push(element);
      if (name === "br") return endLine(block);
    }
    if (!isForm && unread.has(name)) return;
    const isInline = display === "inline" || display === "contents";
    if (!isInline && (element.childElementCount as unknown) !== 0 && style.contentVisibility === "hidden") return;
    const isHidden = isAroundHidden || (lengthFromView <= longestText && sight?.isHidden(element, style) === true);
    if (isHidden && !isAroundHidden && style.opacity === "0" && !hasMoreBelow) {
      hasMoreBelow = element.getBoundingClientRect().top > innerHeight && /\w/.test(element.textContent ?? "");
    }
    let isLegible: boolean | undefined;
    const isPart = display.startsWith("inline-");
    const isCell = display === "table-cell" || (role !== null && cells.has(role));
    const isOneRow = !isInRow && isRow(element, display, role);
    if (isOneRow) {
      endLine(block);
      isInRow = true;
      cellsRead = 0;
    } else if (isInRow && isCell) {
      if (cellsRead > 0) line = `${line.trimEnd()} | `.trimStart();
      cellsRead += 1;
    } else if (isPart) line = line && `${line.trimEnd()} `;
    else if (!isInline) endLine(block);

    if (!isForm && name.includes("-") && !element.shadowRoot && element.matches(":defined")) closed.push(element);
    const inner = isInline || isPart ? block : element;
    const nodes: Iterable<Node> = isForm
      ? (Reflect.get(Node.prototype, "childNodes", element) as NodeList)
      : element.shadowRoot?.childNodes ?? (name === "slot" ? assignedTo(element as HTMLSlotElement) : element.childNodes);
    const isClosed = name === "details" && !(element as HTMLDetailsElement).open;
    for (const node of nodes) {
      if (node.nodeType === Node.TEXT_NODE) {
        const { data } = node as Text;
        if (!isShown || isClosed || isHidden) continue;
        if (lengthFromView <= longestText && /\S/.test(data)) {
          isLegible ??= sight?.isLegible(element, style) ?? true;
          if (isLegible && element.getBoundingClientRect().bottom > viewTop) lengthFromView += data.trim().length;
        }
        if (isLegible !== false) readText(data.replace(/[\u{E0000}-\u{E007F}]/gu, ""), inner, style);
      } else if (node.nodeType === Node.ELEMENT_NODE && (!isClosed || (node as Element).localName === "summary")) {
        visit(node as Element, cursor, inner, isHidden);
      }
    }

    if (isOneRow) isInRow = false;
    if (isPart && line && !line.endsWith(" ")) line += " ";
    else if (!isInline && !isPart && !isCell) endLine(inner);
    else if (isCell && !isInRow) endLine(inner);
  };
  const assignedTo = (slot: HTMLSlotElement) => {
    const nodes = slot.assignedNodes();
    return nodes.length > 0 ? nodes : slot.childNodes;
  };

  // A picture named "body" hides the document's own.
  const own = (name: "body" | "title" | "documentElement") => Reflect.get(Document.prototype, name, document) as unknown;
  const start = (own("body") ?? own("documentElement")) as Element;
  // Older editors make a whole document of their own editable.
  if (document.designMode === "on") found.push(start);
  visit(start, "auto", start, false);
  endLine(start);
  if (hasMoreBelow) lines.push({ text: "(Some of the text shows only once you scroll to it.)", block: start });
  world.daravorUsable = found;
  world.daravorDraggable = draggable;
  world.daravorFrames = frames;
  world.daravorClosed = closed;

  const lengthOf = (some: typeof lines) => some.reduce((sum, { text }) => sum + (typeof text === "string" ? text.length + 1 : 0), 0);
  const isLong = lengthOf(lines) > longestText;
  const parts: (string | number)[] = [];
  let length = 0;
  for (const { text, block } of lines) {
    if (isLong && block.getBoundingClientRect().bottom <= viewTop) {
      if (parts.length === 0) parts.push("(Scroll up for the text above.)");
      continue;
    }
    if (typeof text === "string") length += text.length + 1;
    if (length > longestText) {
      if (typeof text === "string" && length - text.length < longestText) parts.push(text.slice(0, longestText - length + text.length));
      parts.push("(Scroll down for the text below.)");
      break;
    }
    parts.push(text);
  }
  const [arrival] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  const page = { url: location.href, title: String(own("title")), httpStatus: arrival?.responseStatus ?? 0 };
  return { ...page, viewHeight: innerHeight, parts, frames: places, mayHideParts: closed.length > 0 };
}
