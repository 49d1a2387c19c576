const [longestNote, mostListed] = [150, 20];
const attributes = ["placeholder", "aria-placeholder", "data-placeholder", "title", "aria-description"];

/** By field, what the browser has said against what stood there: in a bubble, which is no part of the page and soon gone. */
const refusals = new WeakMap<EventTarget, string>();

/** To be called as the browser finds a field filled in wrongly. */
export function noteRefusal({ target }: Event): void {
  const { validationMessage, validity } = target as HTMLInputElement;
  // That it was empty tells nothing of what came there since.
  if (target && !validity.valueMissing) refusals.set(target, `the browser has refused it before: ${validationMessage}`);
}

/** What only the field itself says of what belongs there, such as "in thousands of €": much of it is gone as soon as something is typed. "" for nothing. */
export function notesAtField(field: Element, label: string): string {
  const notes = attributes.map((name) => (field.getAttribute(name) ?? "").replace(/\s+/g, " ").trim());
  // "0.00" tells how to write it, which everybody sees by then.
  const telling = notes.filter((note) => /\p{L}/u.test(note) && !label.includes(note)).map((note) => note.slice(0, longestNote));
  return [...new Set([...telling, namesInList(field as HTMLInputElement), refusals.get(field) ?? ""])].filter(Boolean).join("; ");
}

/** Of "32", only the list that the browser opens there says that it is Tom Berg. */
function namesInList({ list, value }: Partial<HTMLInputElement>): string {
  const options = [...(list?.options ?? [])].filter((option) => option.label && option.label !== option.value);
  const meant = value ? options.filter((option) => option.value === value) : options.slice(0, mostListed);
  return meant.map((option) => `${option.value} is ${option.label}`).join(", ");
}
