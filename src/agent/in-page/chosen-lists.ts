import { lasting } from "./headings.ts";
import { contains } from "./tree.ts";

const openers = "[role=combobox], [aria-haspopup=listbox]";
/** Lists of the page's own in which something is being chosen, with the field that many of them keep beside, and what stood in there. */
let lists: Element[] = [];
let wordsThere = new WeakSet<Element>();
let chosen: string[] = [];

/** To be called before the page answers the press. */
export function noteChoice(pressed: Element): void {
  const option = pressed.closest("[role=option]");
  if (option) chosen.push(lasting(option.textContent));
  const open = option ? [...document.querySelectorAll(openers)].filter((opener) => opener.ariaExpanded === "true") : [];
  for (const opener of [pressed.closest(openers) ?? [], open].flat()) {
    const fields = [...(opener.parentElement?.children ?? [])].filter(({ localName }) => localName === "select");
    lists.push(opener, ...fields);
    for (const part of [opener, ...fields, ...opener.querySelectorAll("*")]) wordsThere.add(part);
  }
}

/** Whether it only shows what was chosen since the last reading: the form around it stays the same one. */
export function showsChoice(owner: Element): boolean {
  return wordsThere.has(owner) || lists.some((list) => contains(list, owner));
}

/** "Staff: Ann, Bob" has only grown by what was chosen. With another record, other words take the place of those that were there. */
export function hasGrownByChoice(before: string, now: string): boolean {
  return now.startsWith(before) && chosen.some((text) => text !== "" && now.slice(before.length).includes(text));
}

export function forgetChoices(): void {
  [lists, wordsThere, chosen] = [[], new WeakSet(), []];
}
