import { programEnd } from "../ending.ts";
import { step } from "../step.ts";
import { readBeside } from "./beside.ts";
import { findButton, wordsOf } from "./button.ts";

const longestClickMs = 5000;
const mostCompared = 300;

let stop = () => {};
let hasMoved = false;

/**
 * To be called right before a click: as the mouse comes, a list may move on, and the click meet another row. It doesn't reach the page then. Says
 * whether there is such a row.
 */
export function keepToRow(): boolean {
  stop();
  hasMoved = false;
  const button = step.target && findButton(step.target, "click", false);
  const row = button ? readBeside(button) : "";
  if (!button || !row) return false;
  const listening = new AbortController();
  stop = () => listening.abort();
  setTimeout(stop, longestClickMs);
  const check = (event: Event) => {
    if (!event.isTrusted) return;
    if (event.type === "pointerdown" || event.type === "click") hasMoved ||= isElsewhere(row, event.composedPath()[0] as Element);
    if (!hasMoved) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ["pointerdown", "mousedown", "pointerup", "mouseup", "click"]) {
    addEventListener(type, check, { capture: true, signal: AbortSignal.any([listening.signal, programEnd]) });
  }
  return true;
}

export function hasLeftRow(): boolean {
  stop();
  return hasMoved;
}

/** Many a row shows more as the mouse comes. But what stood beside the button stands beside another one now. */
function isElsewhere(row: string, hit: Element): boolean {
  const pressed = findButton(hit, "click", false);
  if (!pressed || readBeside(pressed) === row) return false;
  const words = wordsOf(pressed).join();
  const others = [...document.querySelectorAll(pressed.localName)].filter((other) => other !== pressed && wordsOf(other).join() === words);
  return others.slice(0, mostCompared).some((other) => readBeside(other) === row);
}
