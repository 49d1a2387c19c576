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
  /** Which of the parts are only the names of buttons, fields and menus. */
  names: number[];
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
  const { daravorKit: kit, daravorSight: sight, daravorRows: rows } = world;
  const boxOf = (element: Element) => kit?.boxOf(element) ?? element.getBoundingClientRect();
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
  const cellRoles = new Set(["cell", "gridcell", "columnheader", "rowheader"]);
  const named = new Set(["button", "label", "summary", "tab", "menuitem", "option", "treeitem", "switch"]);
  const menus = new Set(["nav", "header", "aside", "navigation", "menubar"]);
  const longestHanging = 60;
  /** As in the list of elements. */
  const longestListed = 300;
  const lines: { text: string | number; block: Element; isName?: boolean }[] = [];
  const found: Element[] = [];
  const frames: Element[] = [];
  const closed: Element[] = [];
  const draggable: Element[] = [];
  const places: FramePlace[] = [];
  let line = "";
  interface Row {
    /** To which text goes. */
    column: number;
    /** The last one with text. */
    filled: number;
    /** Without them, each part of the row is a cell. */
    hasColumns: boolean;
    /** Where the next cell of a table stands. */
    next?: number;
    last?: number;
  }
  let row: Row | null = null;
  /** Cells of a table that reach down into the next rows, by their columns. */
  let hanging: { section: Node | null; cells: { text: string; rows: number }[] } = { section: null, cells: [] };
  let lastText: Text | null = null;
  let isInNamed = false;
  let isInMenu = false;
  let hasOtherWords = false;
  /** Many pages show what lies below only to whoever scrolls there. */
  let hasMoreBelow = false;
  /** Of the text from the view on. What goes beyond the longest isn't shown, and needn't be judged. */
  let lengthFromView = 0;

  const finishLine = (block: Element) => {
    if (/[^|\s]/.test(line)) lines.push({ text: line.replace(/[|\s]+$/, ""), block, isName: !hasOtherWords });
    line = "";
    hasOtherWords = false;
  };
  const endLine = (block: Element) => {
    if (!row) return finishLine(block);
    if (!row.hasColumns) row.column = row.filled + (line ? 1 : 0);
    line = line && `${line.trimEnd()} `;
  };
  const beginRow = (block: Element, hasColumns: boolean) => {
    finishLine(block);
    row = { column: 0, filled: 0, hasColumns };
  };
  const endRow = (block: Element) => {
    row = null;
    finishLine(block);
  };
  const addWords = (text: string, node: Text | null) => {
    const words = text.replace(/\s+/g, " ");
    if (row && row.column > row.filled && words !== " ") {
      line = `${line.trimEnd()}${" |".repeat(row.column - row.filled)} `.trimStart();
      row.filled = row.column;
      // The headings of a table may be buttons as well.
      hasOtherWords ||= row.hasColumns;
    }
    const isApart = node && lastText && /[\p{L}\p{N}]{2}/u.test(line.slice(-1) + words.charAt(0)) && kit?.areApart(lastText, node);
    line += !line || line.endsWith(" ") ? words.trimStart() : isApart ? ` ${words}` : words;
    lastText = node;
  };
  const readText = (text: string, node: Text, block: Element, style: CSSStyleDeclaration) => {
    const keepsLines = () => (style as CSSStyleDeclaration & { whiteSpaceCollapse: string }).whiteSpaceCollapse !== "collapse";
    if (!isInNamed && /\S/.test(text)) hasOtherWords = true;
    if (row || !text.includes("\n") || !keepsLines()) return addWords(text, node);
    const [first = "", ...more] = text.split("\n");
    line += first;
    for (const next of more) {
      endLine(block);
      line = next;
    }
  };
  /** Whoever changes a text has to see where its lines end. A short one stands in the list of elements. */
  const readLongField = (field: HTMLTextAreaElement, block: Element) => {
    const value = field.value.trimEnd();
    const { right, width, height } = boxOf(field);
    if (!(value.includes("\n") || value.length > longestListed) || right <= 0 || width < 24 || height < 16 || kit?.isSecret(field)) return;
    endLine(block);
    lines.push({ text: `(In the field "${kit?.describe(field).label}":)`, block: field });
    for (const text of value.split("\n")) lines.push({ text, block: field });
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
  const isTableRow = (element: Element, display: string, role: string | null) => {
    return (display === "table-row" || role === "row") && (element.textContent?.length ?? 0) < 800 && !element.querySelector("table, iframe")
      && element.querySelector("td, th, [role=cell], [role=gridcell], [role=columnheader], [role=rowheader]") !== null;
  };
  const beginTableRow = (element: Element, block: Element) => {
    beginRow(block, true);
    Object.assign(row ?? {}, { next: 0 });
    if (hanging.section !== element.parentNode) hanging = { section: element.parentNode, cells: [] };
  };
  /** Brings in what reaches down from the rows above, up to the next free column. */
  const takeHanging = (into: Row) => {
    into.next ??= 0;
    for (let above = hanging.cells[into.next]; above && above.rows > 0; above = hanging.cells[into.next]) {
      above.rows -= 1;
      into.column = into.next;
      if (above.text) addWords(above.text, null);
      into.next += 1;
    }
  };
  const beginCell = (into: Row, cell: Element) => {
    takeHanging(into);
    const column = (into.column = into.next ?? 0);
    into.next = column + ((cell as HTMLTableCellElement).colSpan || 1);
    return { column, start: line.length };
  };
  const endCell = (into: Row, cell: Element, { column, start }: { column: number; start: number }) => {
    const { rowSpan = 1 } = cell as Partial<HTMLTableCellElement>;
    const text = rowSpan > 1 ? line.slice(start).replace(/^[|\s]+/, "").trim() : "";
    for (let reached = column; rowSpan > 1 && reached < (into.next ?? 0); reached += 1) {
      hanging.cells[reached] = { text: reached === column && text.length < longestHanging ? text : "", rows: rowSpan - 1 };
    }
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
    if (name === "textarea" && isShown) readLongField(element as HTMLTextAreaElement, block);
    if (!isForm && unread.has(name)) return;
    const isInline = display === "inline" || display === "contents";
    if (!isInline && (element.childElementCount as unknown) !== 0 && style.contentVisibility === "hidden") return;
    const isHidden = isAroundHidden || (lengthFromView <= longestText && sight?.isHidden(element, style) === true);
    if (isHidden && !isAroundHidden && style.opacity === "0" && !hasMoreBelow) {
      hasMoreBelow = element.getBoundingClientRect().top > innerHeight && /\w/.test(element.textContent ?? "");
    }
    let isLegible: boolean | undefined;
    const isPart = display.startsWith("inline-");
    const isCell = display === "table-cell" || (role !== null && cellRoles.has(role));
    const mayBeRow = !isForm && !row && !isHidden && lengthFromView <= longestText;
    const isOneRow = mayBeRow && isTableRow(element, display, role);
    const mayBeList = mayBeRow && !isOneRow && !isPart && display !== "inline";
    const cells = (mayBeList && rows?.cellsIn(element, style)) || null;
    const isEntry = mayBeList && !cells && rows?.isEntry(element, style) === true;
    const tableRow = isCell && row?.next !== undefined ? row : null;
    const cell = tableRow && beginCell(tableRow, element);
    if (isOneRow) beginTableRow(element, block);
    else if (cells || isEntry) beginRow(block, cells !== null);
    else if (isPart) line = line && `${line.trimEnd()} `;
    else if (!isInline && !cell) endLine(block);
    const around = { isInNamed, isInMenu };
    isInMenu ||= menus.has(name as string) || (role !== null && menus.has(role));
    isInNamed ||= named.has(name as string) || (role !== null && named.has(role)) || (isInMenu && name === "a");

    if (!isForm && name.includes("-") && !element.shadowRoot && element.matches(":defined")) closed.push(element);
    const inner = isInline || isPart ? block : element;
    const nodes: Iterable<Node> = isForm
      ? (Reflect.get(Node.prototype, "childNodes", element) as NodeList)
      : element.shadowRoot?.childNodes ?? (name === "slot" ? assignedTo(element as HTMLSlotElement) : element.childNodes);
    const isClosed = name === "details" && !(element as HTMLDetailsElement).open;
    for (const node of isForm ? nodes : (rows?.inOrder(element, nodes) ?? nodes)) {
      const column = cells?.get(node as Element);
      if (column !== undefined && row) {
        if (column <= (row.last ?? -1)) beginRow(element, true);
        Object.assign(row, { column, last: column });
      }
      if (node.nodeType === Node.TEXT_NODE) {
        const { data } = node as Text;
        if (!isShown || isClosed || isHidden) continue;
        if (lengthFromView <= longestText && /\S/.test(data)) {
          isLegible ??= (sight?.isLegible(element, style) ?? true) && !(/^\s*[a-z_]+\s*$/.test(data) && kit?.isSign(element));
          if (isLegible && boxOf(element).bottom > viewTop) lengthFromView += data.trim().length;
        }
        if (isLegible !== false) readText(data.replace(/[\u{E0000}-\u{E007F}]|\p{Co}/gu, ""), node as Text, inner, style);
      } else if (node.nodeType === Node.ELEMENT_NODE && (!isClosed || (node as Element).localName === "summary")) {
        visit(node as Element, cursor, inner, isHidden);
      }
    }

    ({ isInNamed, isInMenu } = around);
    if (isOneRow && row) takeHanging(row);
    if (isOneRow || cells || isEntry) endRow(element);
    else if (tableRow && cell) endCell(tableRow, element, cell);
    else if (isPart && line && !line.endsWith(" ")) line += " ";
    else if (!isInline && !isPart) endLine(inner);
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
  const names: number[] = [];
  let length = 0;
  for (const { text, block, isName } of lines) {
    if (isLong && boxOf(block).bottom <= viewTop) {
      if (parts.length === 0) parts.push("(Scroll up for the text above.)");
      continue;
    }
    if (typeof text === "string") length += text.length + 1;
    if (length > longestText) {
      if (typeof text === "string" && length - text.length < longestText) parts.push(text.slice(0, longestText - length + text.length));
      parts.push("(Scroll down for the text below.)");
      break;
    }
    if (isName) names.push(parts.length);
    parts.push(text);
  }
  const [arrival] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  // An app that has gone on to another page by itself has had no answer for that one.
  const hasGoneOn = /^https?:$/.test(location.protocol) && URL.parse(arrival?.name ?? "")?.pathname !== location.pathname;
  const page = { url: location.href, title: String(own("title")), httpStatus: hasGoneOn ? 0 : (arrival?.responseStatus ?? 0) };
  return { ...page, viewHeight: innerHeight, parts, names, frames: places, mayHideParts: closed.length > 0 };
}
