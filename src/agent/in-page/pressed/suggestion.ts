import { programEnd } from "../ending.ts";
import { isShown } from "../tree.ts";
import { fields, textOf } from "./parts.ts";

let chosen = "";

/** To be called before a step that presses Enter. Many a field opens a list as something is typed there, and Enter takes what stands chosen in it. */
export function watchSuggestions(): void {
  addEventListener("keydown", noteChosen, { capture: true, signal: programEnd });
}

/** "" for nothing. */
export function suggestionAtEnter(): string {
  return chosen;
}

function noteChosen(event: KeyboardEvent): void {
  if (event.key === "Enter" && event.isTrusted) chosen = findChosen(event.composedPath()[0] as Element);
}

function findChosen(field: Element): string {
  if (!field.matches(fields) && !(field as HTMLElement).isContentEditable) return "";
  const named = document.getElementById(field.getAttribute("aria-activedescendant") ?? "");
  const option = named ?? [...document.querySelectorAll("[role=listbox] [role=option][aria-selected=true]")].find(isShown);
  return option ? textOf(option).replace(/\s+/g, " ").slice(0, 200) : "";
}
