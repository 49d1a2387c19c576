import { coverOf } from "../boxes.ts";
import { drawnTick } from "../drawn-ticks.ts";
import { howToUncover } from "../fields.ts";
import { found, numbered } from "../found.ts";
import { isWritten } from "../kinds.ts";
import { describe } from "../names.ts";
import { step } from "../step.ts";
import { fieldOf } from "../text-fields.ts";
import { tidy } from "../texts.ts";
import { placeBeside, reachFreePoint } from "./free-point.ts";
import { findCaptionedTick, findNamed, wordsIn } from "./named-elements.ts";
import { wordsBeside } from "./plain-texts.ts";

/** How far an element goes from where it is hit. */
export interface Reach {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Where an element can be hit, in the pixels of its document, and what it is called. */
export type FoundTarget =
  | { label: string; tagName: string; inputType: string; isReadOnly: boolean; x: number; y: number; reach: Reach }
  /** Missing: another frame, or a new reading, may have it. Some show only while the pointer rests on their row. */
  | { problem: string; isMissing?: boolean; isPerhapsDrawn?: boolean; isCovered?: boolean; showsAt?: { x: number; y: number } };

/**
 * After a reading: brings the element that a step names into view. A target is "#12", the element's own words, or a selector.
 * What `isFilledIn` is a field, where a button has the same name.
 */
export async function findTarget(target: string, isFilledIn = false): Promise<FoundTarget> {
  const number = /^#(v?\d+)$/i.exec(target)?.[1];
  const named = number ? findNumbered(number) : findNamed(target, isFilledIn);
  // A field that takes nothing may be called after its column, as the button below it is.
  const usable = named.filter((element) => !(isWritten(element) && (element as HTMLInputElement).disabled));
  const candidates = usable.length > 0 ? usable : named;
  const [element, ...others] = candidates;
  const name = wordsIn(target);
  if (!element?.isConnected) {
    const isPerhapsDrawn = found.drawn.some((drawing) => drawing.isConnected);
    const advice = isPerhapsDrawn ? "If it stands in the part that is only drawn, only the owner can do this step: ask him." : "Name something that it shows, by its number or its exact text.";
    return { problem: `There is no "${name}" on this page. ${advice}`, isMissing: true, isPerhapsDrawn };
  }
  if (others.length > 0) return { problem: explainSeveral(name, candidates) };
  if ((element as HTMLButtonElement).disabled) return { problem: `"${name}" is disabled. Something else may have to be filled in or chosen first.` };

  const reached = await reachFreePoint(element);
  if (!reached) return { problem: `"${name}" can't be seen. What opens or unfolds its part of the page has to be clicked first.`, isMissing: !element.isConnected };
  const { box, point } = reached;
  const showsAt = !point && box.right + scrollX <= 0 ? placeBeside(element) : null;
  if (showsAt) return { problem: `"${name}" shows only while the pointer rests beside it.`, isCovered: true, showsAt };
  if (!point) return { problem: explainCover(`"${name}"`, coverOf(element)), isCovered: true };

  step.target = element;
  step.heldBack = undefined;
  step.sent = undefined;
  const captioned = findCaptionedTick(element);
  step.captioned = captioned && { box: captioned, wasTicked: drawnTick(captioned) };
  const { label, tagName } = describe(element);
  const reach = { left: point.x - box.x, top: point.y - box.y, width: box.width, height: box.height };
  const field = fieldOf(element) as HTMLInputElement;
  return { label, tagName, inputType: field.localName === "input" ? field.type : "", isReadOnly: field.readOnly === true, ...point, reach };
}

export function explainCover(covered: string, cover: Element | null): string {
  const words = tidy((cover as HTMLElement | null)?.innerText).slice(0, 60);
  return `${covered} is covered by ${words ? `"${words}"` : "another element"}. Deal with that first.${howToUncover()}`;
}

function findNumbered(number: string): Element[] {
  return [number, number.toUpperCase(), number.toLowerCase()].flatMap((form) => numbered().get(form) ?? []).slice(0, 1);
}

function explainSeveral(name: string, candidates: readonly Element[]): string {
  const ids = [...numbered()].filter(([, candidate]) => candidates.includes(candidate)).map(([id]) => `#${id}`);
  if (ids.length > 0) return `"${name}" names ${candidates.length} elements (${ids.slice(0, 12).join(", ")}). Name one by its number.`;
  const places = candidates.slice(0, 8).map((candidate) => `"${name}" at "${wordsBeside(candidate, candidates).replace(name, "").trim().slice(0, 60)}"`);
  return `"${name}" stands in ${candidates.length} places. Name one with words beside it: ${places.join(", ")}.`;
}
