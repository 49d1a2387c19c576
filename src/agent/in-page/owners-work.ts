import { found, numbered } from "./found.ts";
import { nameDrawing } from "./drawings.ts";
import { describe } from "./names.ts";

/** What only a person can do in a document, by the names of what he does it with. */
export interface OwnersWork {
  files: string[];
  drags: string[];
  /** What is only drawn, such as a table on a canvas: by its name, or its size. */
  drawn: string[];
}

const mostNames = 12;

/** To be called after `numberElements`. */
export function readOwnersWork(): OwnersWork {
  return { files: namesOf(found.usable.filter(waitsForFile)), drags: namesOf(found.draggable.filter((element) => !isTitle(element) && !isOnlyEntry(element))), drawn: found.drawn.map(nameDrawing) };
}

function namesOf(elements: readonly Element[]): string[] {
  if (elements.length === 0) return [];
  const numbers = new Map([...numbered()].map(([number, element]) => [element, `#${number}`]));
  const names = elements.filter(isSeen).map((element) => {
    const { label } = describe(element);
    return label && [numbers.get(element), `"${label}"`].filter(Boolean).join(" ");
  });
  const all = [...new Set(names)].filter(Boolean);
  return all.length > mostNames ? [...all.slice(0, mostNames), `and ${all.length - mostNames} more`] : all;
}

function isSeen(element: Element): boolean {
  return element.checkVisibility({ visibilityProperty: true }) && element.getBoundingClientRect().width > 1;
}

function waitsForFile(element: Element): boolean {
  const { type, files, disabled } = ((element as HTMLLabelElement).control ?? element) as HTMLInputElement;
  return type === "file" && !disabled && files?.length === 0;
}

/** Nothing can change places with it, unless the page has other lists like this one. */
function isOnlyEntry(element: Element): boolean {
  const list = element.closest("li, [role=listitem], tr")?.parentElement;
  return list?.childElementCount === 1 && (list.className === "" || document.getElementsByClassName(list.className).length === 1);
}

/** Windows within the page are moved by their titles. */
function isTitle(element: Element): boolean {
  return element.closest("dialog, [role=dialog], [role=alertdialog]") !== null && element.getAttribute("draggable") !== "true";
}
