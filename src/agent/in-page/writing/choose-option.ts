import { tidyWords } from "../aiming/plain-texts.ts";
import { reportFilledIn } from "../hands.ts";
import { step } from "../step.ts";
import { nameInGroup } from "./name-in-group.ts";

/** Chooses an option of the list that `findTarget` found, by its words or its value. "" or what is wrong. */
export function chooseOption(wanted: string): string {
  if (step.target?.localName !== "select") return "It is no list to choose from.";
  const list = step.target as HTMLSelectElement;
  const option = findOption(list, wanted);
  if (typeof option === "string") return option;
  option.selected = true;
  reportFilledIn(list);
  return "";
}

/** The option, or what is wrong. */
export function findOption(list: HTMLSelectElement, wanted: string): HTMLOptionElement | string {
  const options = [...list.options].filter(({ disabled }) => !disabled);
  const words = tidyWords(wanted);
  // "Male" is no part of "Female".
  const close = options.filter(({ text }) => ` ${tidyWords(text)} `.split(words).slice(0, -1).some((before) => /[^\p{Script=Latin}\p{N}]$/u.test(before)));
  const named = options.filter(({ text }) => tidyWords(text) === words);
  if (new Set(named.map(nameInGroup)).size > 1) return `Several of its options are called "${wanted}". Name one by its group as well: ${named.map((one) => `"${nameInGroup(one)}"`).join(", ")}.`;
  const option = named[0] ?? options.find((one) => tidyWords(nameInGroup(one)) === words) ?? options.find(({ value }) => tidyWords(value) === words) ?? close[0];
  if (!option || !words) {
    const alike = options.filter(({ text }) => tidyWords(text).startsWith(words.slice(0, 1)));
    const some = (alike.length > 0 ? alike : options).slice(0, 40).map(({ text }) => `"${text.trim()}"`);
    return `It has no option "${wanted}". Some of its ${options.length} options: ${some.join(", ")}.`;
  }
  return option;
}

/** Whether this is another page than that with the list. */
export function hasLeftList(): boolean {
  return !step.target;
}
