import { isLeftOfPage } from "./boxes.ts";
import { found } from "./found.ts";
import { isWritten, usable as usableKinds } from "./kinds.ts";
import { describe } from "./names.ts";

const natives = "a[href], button, input, select, textarea, summary, label";

/** Of what can be used in the page, it leaves what a person would count as one. */
export function leaveOutDoubles(): void {
  found.wrappers = new Map();
  const kept = found.usable.filter((element, index, usable) => !isWrapper(element, index, usable) && !isHolder(element, usable[index + 1]) && !isGap(element) && !isOutside(element) && !isArrow(element, usable[index - 1]));
  const isWrittenLabel = (element: Element) => element.localName === "label" && isWritten(element);
  const names = new Set(kept.filter((element) => element.localName !== "label" && isWritten(element)).map((element) => describe(element).label));
  found.usable = kept.filter((element) => !isWrittenLabel(element) || !names.has(describe(element).label));
}

/** The entry of a menu has its link inside, and a branch of a tree also all that hangs below. */
function isWrapper(element: Element, index: number, usable: readonly Element[]): boolean {
  const [inner, next] = usable.slice(index + 1, index + 3);
  if (!inner || element.matches(natives) || !element.contains(inner)) return false;
  const [name, innerName] = [element, inner].map((part) => describe(part).label);
  const isBranch = /^(?:menuitem|treeitem)$/.test(element.getAttribute("role") ?? "");
  const isOnlyOne = !next || !element.contains(next);
  if (!innerName || !(isBranch ? name?.startsWith(innerName) : isOnlyOne && name === innerName)) return false;
  found.wrappers.set(inner, element);
  return true;
}

/** A list that takes the keys, around entries that can be used themselves. */
function isHolder(element: Element, inner: Element | undefined): boolean {
  return element.hasAttribute("tabindex") && inner !== undefined && element.contains(inner) && !element.matches(usableKinds) && getComputedStyle(element).cursor !== "pointer";
}

/** Beside a field that opens the same list, and meant for the mouse alone. */
function isArrow(element: Element, field: Element | undefined): boolean {
  const opened = element.getAttribute("aria-hidden") === "true" && element.getAttribute("tabindex") === "-1" && element.getAttribute("aria-controls");
  return Boolean(opened) && field?.getAttribute("role") === "combobox" && field.getAttribute("aria-controls") === opened;
}

/** What only keeps the entries of a menu apart. */
function isGap(element: Element): boolean {
  return element.matches("[role=menuitem]:empty:not(a, button, [tabindex], [onclick], [aria-label], [title])");
}

/**
 * Many pages write into a field that nobody sees, and show another one. The buttons of a row may come only when the mouse is
 * there.
 */
function isOutside(element: Element): boolean {
  if (!isLeftOfPage(element)) return false;
  const row = element.matches("input, textarea, select") ? null : element.closest("li, tr, article, [role=row], [role=listitem]");
  return !row || isLeftOfPage(row);
}
