import { numbered } from "../found.ts";
import { readSections } from "../signs.ts";
import { readBeside } from "./beside.ts";
import { findButton } from "./button.ts";
import type { Press } from "./read-pressed.ts";
import { suggestionAtEnter } from "./suggestion.ts";

/** What the page says now around an element that was pressed: "" once that is gone. And what Enter has taken with it. */
export function readPlace(press: Press, number: string): { headings: string; beside: string; taken: string } {
  const element = numbered().get(number);
  const beside = element?.isConnected ? readBeside(findButton(element, press, false) ?? element) : "";
  return { headings: readSections().join(" | "), beside, taken: press === "submit" || press === "enter" ? suggestionAtEnter() : "" };
}
