import type { PageWorld } from "../snapshot/number-elements.ts";

/** Runs in the page: chooses an option of the list that `findTarget` found, by its words or its value. False without one. */
export function chooseOption(wanted: string): boolean {
  const element = (globalThis as PageWorld).daravorTarget;
  if (element?.localName !== "select") return false;
  const list = element as HTMLSelectElement;
  const options = [...list.options].filter(({ disabled }) => !disabled);
  const words = wanted.trim().toLowerCase();
  const option = options.find(({ text, value }) => text.trim().toLowerCase() === words || value.toLowerCase() === words)
    ?? options.find(({ text }) => text.toLowerCase().includes(words));
  if (!option) return false;
  option.selected = true;
  for (const type of ["input", "change"]) list.dispatchEvent(new Event(type, { bubbles: true }));
  return true;
}
