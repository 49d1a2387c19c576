import { programEnd } from "../ending.ts";
import { step } from "../step.ts";
import { tidy } from "../texts.ts";
import { readBeside } from "./beside.ts";
import { findButton, wordsOf } from "./button.ts";

const longestClickMs = 5000;
const mostCompared = 300;

let stop = () => {};
let hasMoved = false;
/** What it reads since the mouse has come, if that is something else. */
let newName = "";

/**
 * To be called right before a click: as the mouse comes, a list may move on, and the click meet another row, or "Following" turn into "Unfollow". It
 * doesn't reach the page then. Says whether anything is watched.
 */
export function keepToRow(): boolean {
  stop();
  [hasMoved, newName] = [false, ""];
  const button = step.target && findButton(step.target, "click", false);
  if (!button) return false;
  // A link is judged by where it leads.
  const [row, name] = [readBeside(button), button.matches("a[href]") ? "" : nameOn(button)];
  if (!row && !name) return false;
  const listening = new AbortController();
  stop = () => listening.abort();
  setTimeout(stop, longestClickMs);
  const check = (event: Event) => {
    if (!event.isTrusted) return;
    if (event.type === "pointerdown") newName = nameSince(name, button);
    if (row && (event.type === "pointerdown" || event.type === "click")) hasMoved ||= isElsewhere(row, event.composedPath()[0] as Element);
    if (!hasMoved && !newName) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ["pointerdown", "mousedown", "pointerup", "mouseup", "click"]) {
    addEventListener(type, check, { capture: true, signal: AbortSignal.any([listening.signal, programEnd]) });
  }
  return true;
}

export function hasLeftRow(): { hasMoved: boolean; newName: string } {
  stop();
  return { hasMoved, newName };
}

function nameOn(button: Element): string {
  return tidy((button as HTMLElement).innerText);
}

/** "" for the same, also with a tip beside it. */
function nameSince(before: string, button: Element): string {
  const now = nameOn(button);
  const isSame = !/\p{L}/u.test(before) || !/\p{L}/u.test(now) || now.includes(before) || before.includes(now);
  return isSame ? "" : now;
}

/** Many a row shows more as the mouse comes. But what stood beside the button stands beside another one now. */
function isElsewhere(row: string, hit: Element): boolean {
  const pressed = findButton(hit, "click", false);
  if (!pressed || readBeside(pressed) === row) return false;
  const words = wordsOf(pressed).join();
  const others = [...document.querySelectorAll(pressed.localName)].filter((other) => other !== pressed && wordsOf(other).join() === words);
  return others.slice(0, mostCompared).some((other) => readBeside(other) === row);
}
