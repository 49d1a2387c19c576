import { escapePattern } from "#common/text/escape-pattern.ts";
import { findFocus, isTextField, selectRange } from "../text-fields.ts";
import { isEditor } from "../kinds.ts";

/** Selects a piece of what the focused field holds, so that the next text takes its place. Answers how often it stands there; only a single one is selected. */
export function selectWords(words: string): number {
  const field = findFocus();
  // A code editor takes its keys in a field that nobody sees, and goes by a selection of its own.
  const { width = 0, height = 0 } = field?.getBoundingClientRect() ?? {};
  if (!field || width < 3 || height < 3 || getComputedStyle(field).opacity === "0") return 0;
  // The model reads each space and line break as one space.
  const pattern = new RegExp(words.trim().split(/\s+/).map(escapePattern).join("[\\s\\u200B\\uFEFF]+"), "g");
  const placesIn = (text: string) => (words.trim() ? [...text.matchAll(pattern)].map(({ index, 0: { length } }) => [index, index + length] as const) : []);
  if (isTextField(field)) {
    const places = placesIn(field.value);
    if (places[0] && places.length === 1) field.setSelectionRange(...places[0]);
    return places.length;
  }
  if (!isEditor(field)) return 0;
  const places = placesIn(field.textContent ?? "");
  if (places[0] && places.length === 1) selectRange(rangeOf(field, places[0]), field);
  return places.length;
}

/** From one letter of an editor to another, counted through all its parts. */
function rangeOf(editor: Element, [start, end]: readonly [start: number, end: number]): Range {
  const range = document.createRange();
  const texts = document.createTreeWalker(editor, NodeFilter.SHOW_TEXT);
  for (let from = 0; texts.nextNode();) {
    const node = texts.currentNode as Text;
    const to = from + node.length;
    if (start >= from && start < to) range.setStart(node, start - from);
    if (end > from && end <= to) range.setEnd(node, end - from);
    from = to;
  }
  return range;
}
