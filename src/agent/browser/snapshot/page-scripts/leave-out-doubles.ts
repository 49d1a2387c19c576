import type { PageWorld } from "./page-world.ts";

/** Runs in the page after `walkPage`: of what can be used there, it leaves what a person would count as one. */
export function leaveOutDoubles(): void {
  const world = globalThis as PageWorld;
  const { daravorKit: kit, daravorUsable: usable = [] } = world;
  if (!kit) return;
  const natives = "a[href], button, input, select, textarea, summary, label";
  const wrappers = (world.daravorWrappers = new Map());
  const fields = /^(?:textbox|searchbox|combobox|spinbutton|list)$/;

  const isLeftOfPage = (element: Element) => {
    const { right, width } = kit.boxOf(element);
    return width > 0 && right + scrollX <= 0;
  };
  /**
   * Many pages write into a field that nobody sees, and show another one. The buttons of a row may come only when the mouse
   * is there.
   */
  const isOutside = (element: Element) => {
    if (!isLeftOfPage(element)) return false;
    const row = element.matches("input, textarea, select") ? null : element.closest("li, tr, article, [role=row], [role=listitem]");
    return !row || isLeftOfPage(row);
  };
  /** The entry of a menu has its link inside, and a branch of a tree also all that hangs below. */
  const isWrapper = (element: Element, index: number) => {
    const inner = usable[index + 1];
    if (!inner || element.matches(natives) || !element.contains(inner)) return false;
    const [name, innerName] = [element, inner].map((part) => kit.describe(part).label);
    const isBranch = /^(?:menuitem|treeitem)$/.test(element.getAttribute("role") ?? "");
    const isOnlyOne = !usable[index + 2] || !element.contains(usable[index + 2] as Element);
    if (!innerName || !(isBranch ? name?.startsWith(innerName) : isOnlyOne && name === innerName)) return false;
    wrappers.set(inner, element);
    return true;
  };
  /** What only keeps the entries of a menu apart. */
  const isGap = (element: Element) => element.matches("[role=menuitem]:empty:not(a, button, [tabindex], [onclick], [aria-label], [title])");

  const kept = usable.filter((element, index) => !isWrapper(element, index) && !isGap(element) && !isOutside(element));
  const names = new Set(kept.filter((element) => element.localName !== "label" && fields.test(kit.kindOf(element))).map((element) => kit.describe(element).label));
  world.daravorUsable = kept.filter((element) => element.localName !== "label" || !fields.test(kit.kindOf(element)) || !names.has(kit.describe(element).label));
}
