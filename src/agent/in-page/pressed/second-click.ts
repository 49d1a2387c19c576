import { programEnd } from "../ending.ts";
import { describe } from "../names.ts";
import { tidy } from "../texts.ts";
import { fields } from "./parts.ts";

const longestClickMs = 5000;

let stop = () => {};
/** What has come up under the mouse, and got no click. */
let metInstead = "";

/** To be called right before a double click: the first click may open a menu under the mouse, and nobody has looked at what the second one would choose there. */
export function keepToFirst(): void {
  stop();
  metInstead = "";
  let first: Element | undefined;
  let nameOfFirst = "";
  let isSecond = false;
  const listening = new AbortController();
  stop = () => listening.abort();
  setTimeout(stop, longestClickMs);
  const check = (event: Event) => {
    if (!event.isTrusted) return;
    const hit = event.composedPath()[0] as Element;
    if (event.type === "pointerdown" && !isSecond) [first, nameOfFirst] = [hit, nameOn(hit)];
    if (event.type === "pointerdown" && isSecond && first && !isAlike(hit, first, nameOfFirst)) metInstead = nameOn(hit) || describe(hit).label || "something else";
    if (event.type === "click") isSecond = true;
    if (!metInstead) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick"]) {
    addEventListener(type, check, { capture: true, signal: AbortSignal.any([listening.signal, programEnd]) });
  }
}

export function readMetInstead(): string {
  stop();
  return metInstead;
}

function nameOn(element: Element): string {
  return tidy((element as HTMLElement).innerText);
}

/** Many a list draws its rows anew once they are chosen, and a cell becomes a field. */
function isAlike(hit: Element, first: Element, nameOfFirst: string): boolean {
  if (hit === first || hit.matches(fields)) return true;
  const name = nameOn(hit);
  const [hasWords, hadWords] = [name, nameOfFirst].map((text) => /[\p{L}\p{N}]/u.test(text));
  if (hasWords && hadWords) return name.includes(nameOfFirst) || nameOfFirst.includes(name);
  return hasWords === hadWords && (hit.localName === first.localName || hit.contains(first) || first.contains(hit));
}
