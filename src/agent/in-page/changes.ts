import { programEnd } from "./ending.ts";
import { hands } from "./hands.ts";
import { headings } from "./headings.ts";
import { contains, parentOf } from "./tree.ts";

// Which words change while nobody does anything, such as tips, quotes and news. They tell nothing of the record that a button
// belongs to.

/** A press is answered within this time, or by what the page asks its server for in it. */
const answerMs = 2000;
/** What has changed by itself so often goes on doing it. */
const manyTimes = 3;
const records = "li, tr, article, dialog, [role=row], [role=listitem], [role=article], [role=dialog], [role=alertdialog]";
/** Where words have changed. What is gone from there has no place of its own any more. */
const changes = new WeakMap<Node, { at: Node; alone: number; isLastAnswer: boolean; since: number }>();
let lastAnswer = { isOne: false, askedAt: -Infinity };
let pressedAt = Infinity;
let isWatching = false;

export function watchChanges(): void {
  if (isWatching) return;
  isWatching = true;
  const observer = new MutationObserver(noteChanges);
  const options = { subtree: true, childList: true, characterData: true, attributes: true, attributeFilter: ["class", "style", "hidden"] };
  observer.observe(document, options);
  programEnd.addEventListener("abort", () => observer.disconnect());
}

function noteChanges(mutations: readonly MutationRecord[]): void {
  const changed = new Map<Node, Node>();
  const places = new Map<Node, { gone: Node[]; come: Node[] }>();
  for (const { type, target, removedNodes, addedNodes } of mutations) {
    if (type === "characterData") changed.set(target.parentNode ?? target, target.parentNode ?? target);
    else if (type === "attributes") changed.set(target, target);
    else {
      const place = places.get(target) ?? { gone: [], come: [] };
      place.gone.push(...removedNodes);
      place.come.push(...addedNodes);
      places.set(target, place);
    }
  }
  for (const [target, { gone, come }] of places) {
    // What only comes, or only goes, may be a record that has just been loaded.
    if (!gone.some(hasWords) || !come.some(hasWords)) continue;
    for (const node of [...gone, ...come]) changed.set(node.nodeType === Node.TEXT_NODE ? target : node, target);
  }
  const isLastAnswer = changed.size > 0 && isAnswer();
  for (const [part, at] of changed) {
    const { alone = 0, since = performance.now() } = changes.get(part) ?? {};
    changes.set(part, { at, alone: alone + (isLastAnswer ? 0 : 1), isLastAnswer, since });
  }
}

function hasWords(node: Node): boolean {
  return /\p{L}|\p{N}/u.test(node.textContent ?? "");
}

/** Whether the page changes now because somebody has pressed or typed something. */
function isAnswer(): boolean {
  const now = performance.now();
  const { touchedAt } = hands;
  if (now - touchedAt < answerMs) return true;
  // Some pages move something with every picture that the screen shows.
  if (now - lastAnswer.askedAt > 100) {
    const loads = (performance.getEntriesByType("resource") as PerformanceResourceTiming[]).slice(-20);
    const isOne = loads.some(({ startTime, responseEnd }) => startTime >= touchedAt && startTime < touchedAt + answerMs && now - responseEnd < 500);
    lastAnswer = { isOne, askedAt: now };
  }
  return lastAnswer.isOne;
}

/** To be called before the agent presses something. */
export function notePress(): void {
  pressedAt = performance.now();
}

/** The same as `isPassing`, but only where that was so before the last press: what changes for the first time since may be what somebody has to know. */
export function wasPassing(owner: Element, element: Element): boolean {
  return (changes.get(owner)?.since ?? Infinity) < pressedAt && isPassing(owner, element);
}

/** Whether the words of `owner` change by themselves, and say nothing about the element. */
export function isPassing(owner: Element, element: Element): boolean {
  let place: Node | null = owner;
  while (place && !changes.has(place)) place = parentOf(place);
  const change = place && changes.get(place);
  if (!change || change.alone === 0 || (change.isLastAnswer && change.alone < manyTimes) || contains(place as Element, element)) return false;
  // What a heading or a row says is about the buttons below or in it, however it has changed.
  let around: Node | null = change.at;
  while (around && !contains(around as Element, element)) around = parentOf(around);
  const heading = owner.closest(headings);
  const isAbout = (around as Partial<Element> | null)?.closest?.(records) ?? (heading && (heading.parentNode ?? change.at) === around);
  return !isAbout;
}
