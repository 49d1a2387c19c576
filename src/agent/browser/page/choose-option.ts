import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

/** Runs in the page: chooses an option of the list that `findTarget` found, by its words or its value. "" or what is wrong. */
export function chooseOption(wanted: string): string {
  const { daravorTarget: element, daravorKit: kit } = globalThis as PageWorld;
  if (element?.localName !== "select") return "It is no list to choose from.";
  const list = element as HTMLSelectElement;
  const options = [...list.options].filter(({ disabled }) => !disabled);
  const tidy = (text: string) => text.replace(/\s+/g, " ").trim().toLowerCase();
  const words = tidy(wanted);
  // "Male" is no part of "Female".
  const close = options.filter(({ text }) => ` ${tidy(text)} `.split(words).slice(0, -1).some((before) => /[^\p{Script=Latin}\p{N}]$/u.test(before)));
  const option = options.find(({ text }) => tidy(text) === words) ?? options.find(({ value }) => tidy(value) === words) ?? close[0];
  if (!option || !words) {
    const alike = options.filter(({ text }) => tidy(text).startsWith(words.slice(0, 1)));
    const some = (alike.length > 0 ? alike : options).slice(0, 40).map(({ text }) => `"${text.trim()}"`);
    return `It has no option "${wanted}". Some of its ${options.length} options: ${some.join(", ")}.`;
  }
  option.selected = true;
  kit?.reportFilledIn(list);
  return "";
}

/** Runs in the page: whether it is another one than that with the list. */
export function hasLeftList(): boolean {
  return !(globalThis as PageWorld).daravorTarget;
}
