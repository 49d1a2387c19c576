import { developerParts } from "#common/pages/developer-parts.ts";
import { boxOf } from "./boxes.ts";
import { isDrawing } from "./drawings.ts";
import { placeOfFrame, type FramePlace } from "./frame-places.ts";
import { usable } from "./kinds.ts";
import { PageLines } from "./lines.ts";
import { describe } from "./names.ts";
import { cellsIn, inOrder, isEntry } from "./rows.ts";
import { isSecret } from "./secrets.ts";
import { isHidden, isLegible } from "./sight.ts";
import { isSign } from "./texts.ts";
import { findAll } from "./tree.ts";
import { describeWordless } from "./wordless.ts";

const unread = new Set([
  "script", "style", "noscript", "template", "head", "title", "desc", "defs", "metadata", "input", "textarea", "select", "audio", "video",
  "canvas", "object", "embed",
]);
const cellRoles = new Set(["cell", "gridcell", "columnheader", "rowheader"]);
const named = new Set(["button", "label", "summary", "tab", "menuitem", "option", "treeitem", "switch"]);
const menus = new Set(["nav", "header", "aside", "navigation", "menubar"]);
const mayBeWordless = new Set(["img", "embed", "object", "iframe"]);
/** A gallery has hundreds. */
const mostWordless = 5;
/** As in the list of elements. */
const longestListed = 300;

/** What an element takes over from those around it. */
export interface Around {
  cursor: string;
  /** To which the line belongs. */
  block: Element;
  isHidden: boolean;
}

/** What is asked of each element; each property costs time, and pages have many elements. */
interface Part {
  element: Element;
  style: CSSStyleDeclaration;
  display: string;
  role: string | null;
  isForm: boolean;
  isShown: boolean;
  isHidden: boolean;
}

/** How the text of an element goes into the lines. */
interface Layout {
  isInline: boolean;
  /** Inline, but with a box of its own. */
  isBox: boolean;
  isRow: boolean;
  cells: Map<Element, number> | null;
  endCell: (() => void) | null;
}

/** Goes through a document: what a person can read there, and all that can be used. */
export class Walker {
  readonly lines = new PageLines();
  readonly usable: Element[] = [];
  readonly draggable: Element[] = [];
  readonly drawn: Element[] = [];
  readonly closed: Element[] = [];
  readonly frames: Element[] = [];
  readonly places: FramePlace[] = [];
  /** Many pages show what lies below only to whoever scrolls there. */
  hasMoreBelow = false;
  readonly #notOfPage = new Set(findAll(developerParts));
  readonly #longestText: number;
  readonly #viewTop: number;
  #isInNamed = false;
  #isInMenu = false;
  #lengthFromView = 0;
  #wordless = 0;

  constructor(longestText: number, viewTop: number) {
    this.#longestText = longestText;
    this.#viewTop = viewTop;
  }

  /** What goes beyond the longest text isn't shown, and needn't be judged. */
  get #isJudged(): boolean {
    return this.#lengthFromView <= this.#longestText;
  }

  visit(element: Element, around: Around): void {
    if (this.#notOfPage.has(element)) return;
    const name: unknown = element.localName;
    // A field named "localName" hides its form's own.
    const isForm = name === "form" || typeof name !== "string";
    const isUnread = !isForm && unread.has(name);
    if (name === "canvas") this.#noteCanvas(element as HTMLCanvasElement, around);
    else if (mayBeWordless.has(name as string)) this.#noteWordless(element, around);
    if (isUnread && !element.matches(usable)) return;
    const style = getComputedStyle(element);
    const { display, visibility, cursor } = style;
    if (display === "none") return;
    const isShown = visibility === "visible";
    if (!isForm && isShown && this.#note(element, name, cursor, around)) return;
    if (isUnread) return;
    const isInline = display === "inline" || display === "contents";
    if (!isInline && (element.childElementCount as unknown) !== 0 && style.contentVisibility === "hidden") return;
    const role = isForm ? null : element.getAttribute("role");
    const hides = around.isHidden || (this.#isJudged && isHidden(element, style));
    if (hides && !around.isHidden) this.#lookBelow(element, style);

    const part: Part = { element, style, display, role, isForm, isShown, isHidden: hides };
    const layout = this.#begin(part, isInline, around.block);
    const [isInNamed, isInMenu] = [this.#isInNamed, this.#isInMenu];
    this.#isInMenu ||= menus.has(name as string) || (role !== null && menus.has(role));
    this.#isInNamed ||= named.has(name as string) || (role !== null && named.has(role)) || (this.#isInMenu && name === "a");
    if (!isForm && name.includes("-") && !element.shadowRoot && element.matches(":defined")) this.closed.push(element);
    const block = isInline || layout.isBox ? around.block : element;
    this.#readInner(part, layout.cells, { cursor, block, isHidden: hides });
    [this.#isInNamed, this.#isInMenu] = [isInNamed, isInMenu];
    this.#end(element, layout, block);
  }

  /** Notes what can be done with an element. True where there is nothing more to read in it. */
  #note(element: Element, name: string, cursor: string, around: Around): boolean {
    if (name === "iframe" || name === "frame") {
      this.#noteFrame(element as HTMLIFrameElement);
      return true;
    }
    // Many pages make buttons of anything: the hand above it gives them away.
    const isHandled = cursor === "pointer" && around.cursor !== "pointer";
    const isReached = !isHandled && element.hasAttribute("tabindex") && element.matches(":not([tabindex='-1'])") && !element.querySelector(usable);
    // Its field may be hidden, so that the label is all there is to click.
    if (isHandled || isReached || element.matches(usable) || (name === "label" && (element as HTMLLabelElement).control)) this.usable.push(element);
    if (element.getAttribute("draggable") === "true" || (/^(?:grab|move)$/.test(cursor) && cursor !== around.cursor)) this.draggable.push(element);
    if (name === "br") this.lines.end(around.block);
    if (name === "textarea") this.#readLongField(element as HTMLTextAreaElement, around.block);
    return name === "br";
  }

  #noteFrame(frame: HTMLIFrameElement): void {
    const place = placeOfFrame(frame);
    if (!place) return;
    this.lines.end(frame);
    this.lines.add(this.frames.length, frame);
    this.frames.push(frame);
    this.places.push(place);
  }

  /** Whoever changes a text has to see where its lines end. A short one stands in the list of elements. */
  #readLongField(field: HTMLTextAreaElement, block: Element): void {
    const value = field.value.trimEnd();
    const { right, width, height } = boxOf(field);
    if (!(value.includes("\n") || value.length > longestListed) || right <= 0 || width < 24 || height < 16 || isSecret(field)) return;
    this.lines.end(block);
    this.lines.add(`(In the field "${describe(field).label}":)`, block);
    for (const text of value.split("\n")) this.lines.add(text, block);
  }

  #noteCanvas(canvas: HTMLCanvasElement, { block, isHidden: hides }: Around): void {
    if (hides || !isDrawing(canvas, this.drawn)) return;
    this.drawn.push(canvas);
    this.lines.end(block);
    this.lines.add("(Here is a part that is only drawn: what it shows has no text and no numbers.)", canvas);
  }

  #noteWordless(element: Element, { block, isHidden: hides }: Around): void {
    const wordless = !hides && this.#wordless < mostWordless && element.checkVisibility({ visibilityProperty: true, opacityProperty: true }) && describeWordless(element);
    if (!wordless) return;
    this.#wordless += 1;
    this.lines.end(block);
    this.lines.add(wordless, element);
  }

  #lookBelow(element: Element, { opacity }: CSSStyleDeclaration): void {
    if (opacity !== "0" || this.hasMoreBelow) return;
    this.hasMoreBelow = element.getBoundingClientRect().top > innerHeight && /\w/.test(element.textContent ?? "");
  }

  #begin({ element, style, display, role, isForm, isHidden: hides }: Part, isInline: boolean, block: Element): Layout {
    const { lines } = this;
    const isBox = display.startsWith("inline-");
    const mayBeRow = !isForm && !lines.row && !hides && this.#isJudged;
    const isTableRow = mayBeRow && (display === "table-row" || role === "row") && hasShortCells(element);
    const mayBeList = mayBeRow && !isTableRow && !isBox && display !== "inline";
    const cells = mayBeList ? cellsIn(element, style) : null;
    const isRow = isTableRow || cells !== null || (mayBeList && isEntry(element, style));
    const endCell = display === "table-cell" || (role !== null && cellRoles.has(role)) ? lines.beginCell(element) : null;
    if (isTableRow) lines.beginTableRow(element, block);
    else if (isRow) lines.beginRow(block, cells !== null);
    else if (isBox) lines.leaveRoom();
    else if (!isInline && !endCell) lines.end(block);
    return { isInline, isBox, isRow, cells, endCell };
  }

  #end(element: Element, { isInline, isBox, isRow, endCell }: Layout, block: Element): void {
    if (isRow) this.lines.endRow(element);
    else if (endCell) endCell();
    else if (isBox) this.lines.leaveRoom();
    else if (!isInline) this.lines.end(block);
  }

  #readInner(part: Part, cells: Layout["cells"], inner: Around): void {
    const { element, style, isForm } = part;
    const isClosed = element.localName === "details" && !(element as HTMLDetailsElement).open;
    const isRead = part.isShown && !isClosed && !part.isHidden;
    let isWritten: boolean | undefined;
    for (const node of isForm ? nodesOf(element) : inOrder(element, nodesIn(element))) {
      const column = cells?.get(node as Element);
      if (column !== undefined) this.lines.goToColumn(column, element);
      if (node.nodeType === Node.TEXT_NODE) {
        const { data } = node as Text;
        if (!isRead) continue;
        if (this.#isJudged && /\S/.test(data)) {
          isWritten ??= isLegible(element, style) && !(/^\s*[a-z_]+\s*$/.test(data) && isSign(element));
          if (isWritten && boxOf(element).bottom > this.#viewTop) this.#lengthFromView += data.trim().length;
        }
        if (isWritten !== false) this.lines.addText(data.replace(/[\u{E0000}-\u{E007F}]|\p{Co}/gu, ""), node as Text, inner.block, { style, isName: this.#isInNamed });
      } else if (node.nodeType === Node.ELEMENT_NODE && (!isClosed || (node as Element).localName === "summary")) {
        this.visit(node as Element, inner);
      }
    }
  }
}

/** A row whose cells are short enough to stand side by side; others hold the parts of a page. */
function hasShortCells(row: Element): boolean {
  return (row.textContent?.length ?? 0) < 800 && !row.querySelector("table, iframe")
    && row.querySelector("td, th, [role=cell], [role=gridcell], [role=columnheader], [role=rowheader]") !== null;
}

/** A form's field may hide what is asked here. */
function nodesOf(form: Element): Iterable<Node> {
  return Reflect.get(Node.prototype, "childNodes", form) as NodeList;
}

/** As they are shown: a closed part of the page stands in place of what its element holds. */
function nodesIn(element: Element): Iterable<Node> {
  if (element.shadowRoot) return element.shadowRoot.childNodes;
  const assigned = element.localName === "slot" ? (element as HTMLSlotElement).assignedNodes() : [];
  return assigned.length > 0 ? assigned : element.childNodes;
}
