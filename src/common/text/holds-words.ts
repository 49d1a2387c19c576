import { plainly } from "./plainly.ts";

/** Fewer letters also meet by chance where two words are joined. */
const longWord = 5;

/** "my office laptop" */
const smallWords = /\b(?:my|our|the|an?|in|on|at|of)\b/g;

/** Whether a text holds all that is looked for, in any order, with or without accents, and also where one of them writes two words as one. */
export function holdsWords(text: string, wanted: string): boolean {
  const plain = plainly(text);
  const joined = plain.replace(/[^\p{L}\p{N}]/gu, "");
  return plainly(wanted).split(/\s+/).every((word) => plain.includes(word) || (word.length >= longWord && joined.includes(word)));
}

/** The things that a name can mean: those that are called just so, or all that have its words. */
export function meantByName<Thing extends { name: string }>(things: readonly Thing[], wanted: string): Thing[] {
  const name = plainly(wanted).trim();
  const exact = things.filter((thing) => plainly(thing.name).trim() === name);
  return exact.length > 0 ? exact : things.filter((thing) => holdsWords(thing.name, name.replace(smallWords, " ").trim()));
}

/** Each under a name of its own: of those that are called alike, each one's mark stands behind it. */
export function toldApart<Thing extends { name: string }>(things: readonly Thing[], markOf: (thing: Thing) => string): Thing[] {
  const isShared = (thing: Thing) => things.some((other) => other !== thing && plainly(other.name) === plainly(thing.name));
  return things.map((thing) => (isShared(thing) ? { ...thing, name: `${thing.name} (${markOf(thing)})` } : thing));
}
