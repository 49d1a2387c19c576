import { hasName } from "./has-name.ts";
import { holdsWords } from "./holds-words.ts";
import { plainly, plainName } from "./plainly.ts";
import { wordsIn } from "./words-in.ts";

/** "my office laptop" */
const smallWords = /\b(?:my|our|the|an?|in|on|at|of)\b/g;

/** What a thing is called comes first, then what else tells of it, such as its company. */
type NamesOf<Thing> = (thing: Thing) => readonly string[];

/** The things that have a name, by the closest way: called just so, with it in their names, or with each of its words there. "Her" is no Researcher. */
export function thingsCalled<Thing>(things: readonly Thing[], wanted: string, namesOf: NamesOf<Thing>): Thing[] {
  const name = plainName(wanted).trim();
  if (!name) return [];
  const words = wordsIn(name.replace(smallWords, " "));
  const ways: ((names: readonly string[]) => boolean)[] = [
    ([own]) => own === name,
    (names) => names.includes(name),
    (names) => names.some((own) => hasName(own, name)),
    (names) => words.length > 0 && words.every((word) => names.some((own) => hasName(own, word))),
  ];
  const known = things.map((thing) => ({ thing, names: namesOf(thing).map((own) => plainName(own).trim()) }));
  const found = ways.map((isMeant) => known.filter(({ names }) => isMeant(names))).find(({ length }) => length > 0) ?? [];
  return found.map(({ thing }) => thing);
}

/** All that a name can mean: the things that are called so, else those that have a part of a word. "Tea" is a word of "Tea Shop", and only some letters of "Steam Cleaning". */
export function meantByName<Thing extends { name: string }>(things: readonly Thing[], wanted: string, namesOf: NamesOf<Thing> = ({ name }) => [name]): Thing[] {
  const called = thingsCalled(things, wanted, namesOf);
  const words = plainName(wanted).replace(smallWords, " ").trim();
  return called.length > 0 ? called : things.filter((thing) => holdsWords(namesOf(thing).join("\n"), words));
}

/** Each under a name of its own: of those that are called alike, each one's mark stands behind it. */
export function toldApart<Thing extends { name: string }>(things: readonly Thing[], markOf: (thing: Thing) => string): Thing[] {
  const isShared = (thing: Thing) => things.some((other) => other !== thing && plainly(other.name) === plainly(thing.name));
  return things.map((thing) => (isShared(thing) ? { ...thing, name: `${thing.name} (${markOf(thing)})` } : thing));
}
