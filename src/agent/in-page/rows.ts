import { boxOf } from "./boxes.ts";
import { childrenOf, columnsOf, columnsOfGrid, columnsOfTerms, longest, wholes } from "./columns.ts";

export { rowAbove } from "./columns.ts";

/** Those of tables and forms. */
const parts = "table, thead, tbody, tr, form, fieldset, label, input:not([type=checkbox], [type=radio]), select, textarea, [role=row], br";

/**
 * The column of each cell in a part; one that isn't after the last begins another row. Null for no rows. Most tables and lists
 * are none to the browser, but parts that stand side by side and below each other: what belongs together there, and which
 * value is missing, only their places tell.
 */
export function cellsIn(element: Element, style: CSSStyleDeclaration): Map<Element, number> | null {
  if (element.childElementCount < 2 || element.shadowRoot) return null;
  if (element.localName === "dl") return columnsOfTerms(element);
  return columnsOf(element) ?? (style.display === "grid" ? columnsOfGrid(element, style.gridTemplateColumns) : null);
}

/** Long lists draw only the rows in view, and reuse those that have left it: only their places tell the order. */
export function inOrder<Part extends Node>(list: Element, all: Iterable<Part>): Iterable<Part> {
  if (!isPlaced(list.lastElementChild) || !isPlaced(list.firstElementChild)) return all;
  const topOf = (part: Node) => (part instanceof Element ? boxOf(part).top : 0);
  return [...all].sort((one, other) => topOf(one) - topOf(other));
}

function isPlaced(part: Element | null): boolean {
  if (!part?.hasAttribute("style")) return false;
  const { top = "", transform = "" } = (part as Partial<HTMLElement>).style ?? {};
  return (top !== "" || transform.startsWith("translate")) && getComputedStyle(part).position === "absolute";
}

/** One of several short parts that are built alike, such as the messages of a list. */
export function isEntry(element: Element, style: CSSStyleDeclaration): boolean {
  if (element.childElementCount === 0 || !(isBuiltAlike(element, element.nextElementSibling) || isBuiltAlike(element, element.previousElementSibling))) return false;
  const { whiteSpaceCollapse } = style as CSSStyleDeclaration & { whiteSpaceCollapse: string };
  if (whiteSpaceCollapse !== "collapse" || (element.textContent?.length ?? 0) > longest.entry) return false;
  if (element.matches(parts) || element.querySelector(`${parts}, ${wholes}`)) return false;
  // What holds entries itself is none.
  const hasParts = childrenOf(element).some(({ childElementCount }) => childElementCount > 0);
  if (hasParts && [...element.querySelectorAll("*")].some(isOneOfSeveral)) return false;
  let inner = element;
  while (inner.childElementCount === 1 && inner.firstElementChild) inner = inner.firstElementChild;
  return columnsOf(inner) === null;
}

function isBuiltAlike(one: Element, other: Element | null): boolean {
  const classOf = (element: Element) => element.getAttribute("class")?.trim().split(/\s/, 1)[0] ?? "";
  return one.localName === other?.localName && classOf(one) === classOf(other);
}

function isOneOfSeveral(part: Element): boolean {
  const next = part.nextElementSibling;
  return part.childElementCount > 0 && (next?.childElementCount ?? 0) > 0 && isBuiltAlike(part, next);
}
