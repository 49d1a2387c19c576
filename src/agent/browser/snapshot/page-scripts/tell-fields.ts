import type { PageWorld } from "./page-world.ts";

/** Runs in the page: what a person sees of a field besides its label. */
export function tellFields(): void {
  const world = globalThis as PageWorld;
  const heads = new WeakMap<Element, string>();
  const longestHead = 40;
  const headOf = (field: Element): string => {
    const box = field.getBoundingClientRect();
    const middle = (box.left + box.right) / 2;
    const isAbove = (head: Element) => {
      const { left, right, bottom, width } = head.getBoundingClientRect();
      return width > 0 && bottom <= box.top + 2 && ((left <= middle && right >= middle) || (left >= box.left && right <= box.right));
    };
    const wordsOf = (head: Element | undefined) => {
      const text = (head as HTMLElement | undefined)?.innerText?.replace(/\s+/g, " ").trim() ?? "";
      return text.length <= longestHead ? text : "";
    };
    const table = field.closest("table, [role=table], [role=grid], [role=treegrid]");
    if (table) {
      const above = [...table.querySelectorAll("th, [role=columnheader]")].filter(isAbove);
      // One that lies over several columns may hold the list's own buttons.
      return wordsOf(above.findLast((head) => ((head as Partial<HTMLTableCellElement>).colSpan ?? 1) === 1) ?? above.at(-1));
    }
    // Tables are often made of plain parts: then as many words as a row has cells stand side by side above the rows.
    const isRow = ({ childElementCount, firstElementChild, lastElementChild }: Element) => {
      const [first, last] = [firstElementChild, lastElementChild].map((cell) => cell?.getBoundingClientRect());
      return childElementCount > 2 && first !== undefined && last !== undefined && first.right <= last.left + 2 && first.bottom > last.top;
    };
    let row = field.hasAttribute("name") ? null : field.parentElement;
    while (row && !isRow(row)) row = row.parentElement;
    for (let around = row, up = 0; around && up < 6; around = around.parentElement, up += 1) {
      for (let head = around.previousElementSibling; head; head = head.previousElementSibling) {
        const isAlike = around === row && head.className === row.className && head.querySelector("input, textarea, select") !== null;
        if (!isAlike && isRow(head) && head.childElementCount === row?.childElementCount) return wordsOf([...head.children].find(isAbove));
      }
    }
    return "";
  };
  /** A field of a table mostly has no name of its own, and neither has an editor in a frame. */
  const nameAround = (element: Element) => {
    if (element.localName === "body") return frameElement?.getAttribute("title") ?? frameElement?.getAttribute("aria-label") ?? "";
    if (!element.matches("input, textarea, select")) return "";
    const head = heads.get(element) ?? headOf(element);
    heads.set(element, head);
    return head;
  };

  const findFocus = () => {
    // A picture named "activeElement" hides the document's own.
    let focus = Reflect.get(Document.prototype, "activeElement", document) as Element | null;
    while (focus?.shadowRoot?.activeElement) focus = focus.shadowRoot.activeElement;
    return focus;
  };
  const hasCursor = (field: Element) => {
    const takesText = field.matches("input:not([type=checkbox], [type=radio], [type=button], [type=submit], [type=file]), textarea") || (field as HTMLElement).isContentEditable;
    return takesText && document.hasFocus() && findFocus() === field;
  };
  const howToUncover = () => {
    const focus = findFocus();
    return focus && (hasCursor(focus) || focus.localName === "iframe") ? ' Where the field with the cursor has opened it, press_key "Tab" closes it.' : "";
  };
  world.daravorFields = { nameAround, hasCursor, howToUncover };
}
