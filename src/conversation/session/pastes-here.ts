import { pastedIn } from "./others-words.ts";

const mostPastes = 50;
let pastes: readonly string[] = [];

/** What the owner has pasted or dropped into any field of this window since it was loaded, the latest last: others may have written it. */
export function pastesHere(): readonly string[] {
  return pastes;
}

/** Also to be called with what another window says that he has pasted there. */
export function notePastesHere(texts: readonly string[]): void {
  pastes = [...pastes, ...texts.map((text) => text.replace(/\r\n?/g, "\n")).filter((text) => text.trim())].slice(-mostPastes);
}

/** Gives back what ends it. */
export function followPastes(): () => void {
  const listening = new AbortController();
  /** What he only moves within a field stays his own. */
  let moved: { field: EventTarget | null; text: string; pastes: readonly string[] } = { field: null, text: "", pastes: [] };
  const noteMoved = ({ target: field }: Event) => {
    const text = isTextField(field) ? field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0) : "";
    moved = { field, text, pastes: pastes.some((paste) => paste.includes(text)) ? [text] : pastedIn(text, pastes) };
  };
  const noteAdded = (field: EventTarget | null, added: DataTransfer | null) => {
    if (!isTextField(field) || field.type === "password") return;
    const text = added?.getData("text/plain") ?? "";
    notePastesHere(field === moved.field && text === moved.text ? moved.pastes : [text]);
  };
  const options = { capture: true, signal: listening.signal };
  for (const name of ["cut", "copy", "dragstart"] as const) addEventListener(name, noteMoved, options);
  addEventListener("paste", ({ target, clipboardData }) => noteAdded(target, clipboardData), options);
  addEventListener("drop", ({ target, dataTransfer }) => noteAdded(target, dataTransfer), options);
  return () => listening.abort();
}

function isTextField(target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
}
