import { findFocus } from "../text-fields.ts";
import { wordsAroundKey } from "./around.ts";
import { lookOf } from "./drawn-otherwise.ts";

const marks = "[aria-selected=true], [aria-current=true], [role=row][aria-checked=true]";
const rows = "tr, li, [role=row], [role=listitem], [role=option], [role=treeitem], article";
const [fewestRows, longestText] = [3, 200];

/** The entry on which a key acts: the page may say so, or only draw it in another colour. "" where none can be told. And what stands around it. */
export function readMarkedEntry(key: string): { entry: string; around: string } {
  const focus = findFocus();
  const named = document.getElementById(focus?.getAttribute("aria-activedescendant") ?? "");
  const entry = named ?? focus?.closest(rows) ?? [...document.querySelectorAll(marks)].find(isShown) ?? findDrawnOtherwise();
  const others = [...(entry?.parentElement?.querySelectorAll(marks) ?? [])].filter((other) => other !== entry);
  const more = entry && others.length > 0 ? ` (chosen with it are ${others.length} more: ${others.map(wordsOf).join(", ").slice(0, longestText)})` : "";
  return { entry: wordsOf(entry).slice(0, longestText) + more, around: wordsAroundKey(key, entry ?? focus ?? document.body) };
}

function wordsOf(entry: Element | undefined): string {
  return ((entry as HTMLElement | undefined)?.innerText ?? "").replace(/\s+/g, " ").trim();
}

function findDrawnOtherwise(): Element | undefined {
  const shown = [...document.querySelectorAll(rows)].filter(isShown);
  for (const list of new Set(shown.map(({ parentElement }) => parentElement))) {
    const entries = shown.filter(({ parentElement }) => parentElement === list);
    const looks = entries.map(lookOf);
    // Stripes and unread letters have a look of their own, too.
    const [single, ...others] = entries.filter((_, index) => looks.indexOf(looks[index] ?? "") === looks.lastIndexOf(looks[index] ?? ""));
    if (entries.length >= fewestRows && single && others.length === 0) return single;
  }
  return undefined;
}

function isShown(entry: Element): boolean {
  return entry.getClientRects().length > 0;
}
