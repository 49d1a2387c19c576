import type { PageWorld } from "./page-world.ts";

/**
 * Runs in the page after `equipPage`. Most tables and lists are none to the browser, but parts that stand side by side and
 * below each other: what belongs together there, and which value is missing, only their places tell.
 */
export function findRows(): void {
  const world = globalThis as PageWorld;
  const longest = { row: 400, cell: 80, entry: 200 };
  const highestRow = 120;
  const mostCells = 40;
  /** Those of tables and forms. */
  const parts = "table, thead, tbody, tr, form, fieldset, label, input:not([type=checkbox], [type=radio]), select, textarea, [role=row], br";
  /** Beside the words of a row, they are no column of it. */
  const pictures = "img, svg, i, input, button, canvas";
  const wholes = "table, iframe, ul, ol, dl, pre, [role=list], [role=table], [role=grid]";

  const boxOf = (element: Element) => world.daravorKit?.boxOf(element) ?? element.getBoundingClientRect();
  // A form's field may hide what is asked here.
  const childrenOf = (element: Element) => [...(Reflect.get(Element.prototype, "children", element) as HTMLCollection)];
  const boxesOf = (element: Element) => childrenOf(element).map(boxOf);
  const isWithin = (element: Element, length: number) => (element.textContent?.length ?? 0) <= length && !element.querySelector(wholes);
  const hasParts = (element: Element) => element.childElementCount > 0;
  const hasOwnWords = (element: Element) => [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && /\S/.test((node as Text).data));
  const isInline = (element: Element | null) => element === null || getComputedStyle(element).display === "inline";

  const below = ["nextElementSibling", "firstElementChild"] as const;
  const above = ["previousElementSibling", "lastElementChild"] as const;
  /** What stands above or below a row, also where the list under a heading lies in a part of its own. */
  const nearRows = (row: Element, sides: readonly (typeof below | typeof above)[]) => {
    const near: Element[] = [];
    for (const [side, inner] of sides) {
      let [around, beside]: (Element | null)[] = [row, row[side]];
      for (let height = 0; !beside && around && height < 3; height += 1) {
        around = around.parentElement;
        beside = around?.[side] ?? null;
      }
      for (let depth = 0; beside && !(beside instanceof HTMLFormElement) && depth < 5; depth += 1) {
        // A long list may begin with an empty part that is as high as the rows before.
        near.push(beside, ...(beside[side] ? [beside[side]] : []));
        beside = beside[inner];
      }
    }
    return near;
  };
  /** The numbers of a row's cells, as long as another row has the same columns. What neither of them shows is none. */
  const columnsOf = (row: Element): Map<Element, number> | null => {
    const count = row.childElementCount;
    if (row instanceof HTMLFormElement || count < 2 || count > mostCells) return null;
    // Most parts stand below each other, which the first two tell.
    const [first, second] = [row.firstElementChild as Element, row.firstElementChild?.nextElementSibling as Element].map(boxOf) as [DOMRect, DOMRect];
    if (first.width > 0 && second.width > 0 && second.left < first.right - 1) return null;
    return columnsOfWidest(row) ?? matchColumns(row, [below, above])?.columns ?? null;
  };
  const widestRows = new Map<Element, Element | null>();
  /** Some lists leave out the cells that would be empty. Then the place of each tells which column it is. */
  const columnsOfWidest = (row: Element) => {
    const list = row.parentElement;
    if (!list) return null;
    if (!widestRows.has(list)) {
      const rows = [...nearRows(childrenOf(list)[0] ?? row, [above]), ...childrenOf(list).slice(0, 60)];
      const all = rows.filter((other) => !(other instanceof HTMLFormElement) && other.childElementCount <= mostCells);
      const counts = all.map(({ childElementCount }) => childElementCount);
      widestRows.set(list, new Set(counts.filter((count) => count > 1)).size > 1 ? (all[counts.indexOf(Math.max(...counts))] ?? null) : null);
    }
    const widest = widestRows.get(list);
    if (!widest || widest.childElementCount <= row.childElementCount || !isWithin(row, longest.row) || hasOwnWords(row)) return null;
    const lefts = boxesOf(widest).map(({ left }) => left);
    const places = boxesOf(row).map(({ left }) => lefts.findIndex((other) => Math.abs(left - other) < 2));
    const isInOrder = places.every((place, index) => place > (places[index - 1] ?? -1));
    return isInOrder ? new Map(childrenOf(row).map((cell, index) => [cell, places[index] ?? 0])) : null;
  };
  const matchColumns = (row: Element, sides: Parameters<typeof nearRows>[1]) => {
    const count = row.childElementCount;
    const boxes = boxesOf(row);
    const shown = boxes.filter(({ width }) => width > 0);
    const areBeside = shown.every(({ left, top }, index) => {
      const before = shown[index - 1];
      return !before || (left >= before.right - 1 && top < before.bottom);
    });
    if (shown.length < 2 || !areBeside || Math.max(...shown.map(({ height }) => height)) > highestRow) return null;
    if (!isWithin(row, longest.row) || hasOwnWords(row) || isInline(childrenOf(row).find((_child, index) => boxes[index]?.width) ?? null)) return null;
    const others = nearRows(row, sides).filter(({ childElementCount }) => childElementCount === count).map((element) => ({ element, places: boxesOf(element) }));
    const other = others.find(({ places }) => {
      const pairs = places.map((place, index) => [place, boxes[index] as DOMRect] as const).filter((pair) => pair.every(({ width }) => width > 0));
      return pairs.length > 1 && pairs.every(([one, two]) => (Math.abs(one.left - two.left) < 2 || Math.abs(one.right - two.right) < 2) && one.top !== two.top);
    });
    if (!other) return null;
    const isColumn = (cell: Element, index: number) => {
      const both = [cell, other.element.children[index] as Element];
      const isPicture = (part: Element) => part.matches(pictures) || part.querySelector(pictures) !== null;
      return Boolean(boxes[index]?.width || other.places[index]?.width) && (both.some((part) => /\S/.test(part.textContent ?? "")) || !both.some(isPicture));
    };
    let number = -1;
    const columns = childrenOf(row).map((child, index) => [child, isColumn(child, index) ? (number += 1) : Math.max(number, 0)] as const);
    return { columns: new Map(columns), other: other.element };
  };
  /** All cells of a table in one part: the next row begins where the browser has begun another line. */
  const columnsOfGrid = (grid: Element, columns: string): Map<Element, number> | null => {
    const count = columns.split(" ").length;
    if (count < 2 || count > mostCells || grid.childElementCount < count * 2 || hasOwnWords(grid)) return null;
    if (childrenOf(grid).slice(0, 200).some((cell) => !isWithin(cell, longest.cell))) return null;
    const boxes = boxesOf(grid);
    if (boxes.some(({ height }) => height > highestRow)) return null;
    const lefts = [...new Set(boxes.filter(({ width }) => width > 0).map(({ left }) => Math.round(left)))].sort((one, other) => one - other);
    if (lefts.length > count) return null;
    return new Map(childrenOf(grid).flatMap((cell, index) => (boxes[index]?.width ? [[cell, lefts.indexOf(Math.round(boxes[index].left))]] : [])));
  };
  /** A term and what is said about it, which may be nothing. */
  const columnsOfTerms = (list: Element): Map<Element, number> | null => {
    const isShort = childrenOf(list).every((part) => part.matches("dt, dd") && isWithin(part, longest.entry));
    return isShort ? new Map(childrenOf(list).map((part) => [part, part.localName === "dt" ? 0 : 1])) : null;
  };

  const cellsIn: NonNullable<PageWorld["daravorRows"]>["cellsIn"] = (element, style) => {
    if (element.childElementCount < 2 || element.shadowRoot) return null;
    if (element.localName === "dl") return columnsOfTerms(element);
    return columnsOf(element) ?? (style.display === "grid" ? columnsOfGrid(element, style.gridTemplateColumns) : null);
  };
  const inOrder: NonNullable<PageWorld["daravorRows"]>["inOrder"] = (list, parts) => {
    const isPlaced = (part: Element | null) => {
      const { top = "", transform = "" } = (part as Partial<HTMLElement> | null)?.style ?? {};
      return (top !== "" || transform.startsWith("translate")) && getComputedStyle(part as Element).position === "absolute";
    };
    if (!isPlaced(list.lastElementChild) || !isPlaced(list.firstElementChild)) return parts;
    const topOf = (part: Node) => (part instanceof Element ? boxOf(part).top : 0);
    return [...parts].sort((one, other) => topOf(one) - topOf(other));
  };
  const kindOf = (element: Element | null) => element && `${element.localName}.${element.classList[0] ?? ""}`;
  const isEntry: NonNullable<PageWorld["daravorRows"]>["isEntry"] = (element, style) => {
    const kind = element.childElementCount > 0 && kindOf(element);
    if (!kind || (kindOf(element.nextElementSibling) !== kind && kindOf(element.previousElementSibling) !== kind)) return false;
    const { whiteSpaceCollapse } = style as CSSStyleDeclaration & { whiteSpaceCollapse: string };
    if (whiteSpaceCollapse !== "collapse" || (element.textContent?.length ?? 0) > longest.entry) return false;
    if (element.matches(parts) || element.querySelector(`${parts}, ${wholes}`)) return false;
    // What holds entries itself is none.
    const isOneOfSeveral = (part: Element) => part.childElementCount > 0 && (part.nextElementSibling?.childElementCount ?? 0) > 0 && kindOf(part) === kindOf(part.nextElementSibling);
    if (childrenOf(element).some(hasParts) && [...element.querySelectorAll("*")].some(isOneOfSeveral)) return false;
    let inner = element;
    while (inner.childElementCount === 1 && inner.firstElementChild) inner = inner.firstElementChild;
    return columnsOf(inner) === null;
  };
  world.daravorRows = { cellsIn, inOrder, isEntry, rowAbove: (row) => matchColumns(row, [above])?.other ?? null };
}
