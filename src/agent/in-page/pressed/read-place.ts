import { numbered } from "../found.ts";
import { readSections } from "../signs.ts";
import { readBeside } from "./beside.ts";
import { findButton } from "./button.ts";
import { steadyText } from "./near.ts";
import type { Press } from "./read-pressed.ts";
import { suggestionAtEnter } from "./suggestion.ts";
import { entriesAround } from "./surroundings.ts";

interface Place {
  headings: string;
  beside: string;
  entries: string;
  /** What Enter has taken from an open list. */
  taken: string;
  /** Many a dialog closes itself as soon as it is saved. */
  isClosed: boolean;
  /** What the page says as a whole, but for what changes all the time. */
  text: string;
}

/** What the page says now around an element that was pressed: "" once that is gone. */
export function readPlace(press: Press, number: string): Place {
  const element = numbered().get(number);
  const isClosed = element?.isConnected === true && element.checkVisibility?.() === false;
  const part = element?.isConnected && !isClosed ? (findButton(element, press, false) ?? element) : null;
  const taken = press === "submit" || press === "enter" ? suggestionAtEnter() : "";
  return { headings: readSections().join(" | "), beside: part ? readBeside(part) : "", entries: part ? entriesAround(part) : "", taken, isClosed, text: steadyText(part) };
}
