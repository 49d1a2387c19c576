import type { PageWorld } from "./page-world.ts";

/** What only a person can do in a document, by the names of what he does it with. */
export interface OwnersWork {
  files: string[];
  drags: string[];
}

/** Runs in the page after `numberElements`. */
export function readOwnersWork(): OwnersWork {
  const { daravorKit: kit, daravorUsable: usable = [], daravorDraggable: draggable = [], __vyraElementMap: map = new Map<string, Element>() } =
    globalThis as PageWorld;
  if (!kit) return { files: [], drags: [] };
  const mostNames = 12;
  const isSeen = (element: Element) => element.checkVisibility({ visibilityProperty: true }) && element.getBoundingClientRect().width > 1;
  const numbers = new Map([...map].map(([number, element]) => [element, `#${number}`]));
  const namesOf = (elements: readonly Element[]) => {
    const names = elements.filter(isSeen).map((element) => {
      const { label } = kit.describe(element);
      return label && [numbers.get(element), `"${label}"`].filter(Boolean).join(" ");
    });
    const all = [...new Set(names)].filter(Boolean);
    return all.length > mostNames ? [...all.slice(0, mostNames), `and ${all.length - mostNames} more`] : all;
  };
  const waitsForFile = (element: Element) => {
    const { type, files, disabled } = ((element as HTMLLabelElement).control ?? element) as HTMLInputElement;
    return type === "file" && !disabled && files?.length === 0;
  };
  // Windows within the page are moved by their titles.
  const isTitle = (element: Element) => element.closest("dialog, [role=dialog], [role=alertdialog]") !== null && element.getAttribute("draggable") !== "true";
  return { files: namesOf(usable.filter(waitsForFile)), drags: namesOf(draggable.filter((element) => !isTitle(element))) };
}
