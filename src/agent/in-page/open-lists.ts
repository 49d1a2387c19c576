import { findAll } from "./tree.ts";

const openers = "[role=combobox], [aria-haspopup]:not([aria-haspopup=false])";

/** All that lies in the lists and menus that are open now. What they offer tells nothing of the page around them. */
export function partsOfOpenLists(): Set<Element> {
  const open = findAll(openers).filter((opener) => opener.getAttribute("aria-expanded") === "true");
  if (open.length === 0) return new Set();
  const ids = open.flatMap((opener) => ["aria-controls", "aria-owns"].flatMap((name) => opener.getAttribute(name)?.split(/\s+/) ?? []));
  const lists = [...findAll("[role=listbox]"), ...ids.flatMap((id) => findAll(`[id=${JSON.stringify(id)}]`))];
  return new Set(lists.flatMap((list) => [list, ...list.querySelectorAll("*")]));
}
