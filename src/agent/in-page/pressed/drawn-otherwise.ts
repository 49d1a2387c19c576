import { groupBy } from "../group-by.ts";
import { perReading } from "../reading.ts";

const [fewestAlike, mostCompared, longestText] = [3, 500, 150];
const oddIn = perReading(() => new Map<Element, ReadonlySet<Element>>());

/** Whether a part has another colour than most of those beside it: in many a list, only that tells what is chosen. */
export function isDrawnOtherwise(part: Element): boolean {
  const list = part.parentElement;
  if (!list) return false;
  const odd = oddIn().get(list) ?? findOdd(list);
  oddIn().set(list, odd);
  return odd.has(part);
}

function findOdd(list: Element): ReadonlySet<Element> {
  const parts = [...list.children].slice(0, mostCompared).filter((part) => part.getClientRects().length > 0);
  const isList = parts.length > fewestAlike && parts.every(({ localName }) => localName === parts[0]?.localName);
  const most = isList ? Math.max(...[...groupBy(parts, lookOf).values()].map(({ length }) => length)) : 0;
  // Stripes are no choice.
  if (most * 3 < parts.length * 2 || most < fewestAlike) return new Set();
  return new Set([...groupBy(parts, lookOf).values()].filter(({ length }) => length < most).flat().filter(({ textContent }) => (textContent?.length ?? 0) <= longestText));
}

export function lookOf(part: Element): string {
  const { backgroundColor, outlineStyle, borderColor, borderWidth } = getComputedStyle(part);
  return [backgroundColor, outlineStyle, borderColor, borderWidth].join();
}
