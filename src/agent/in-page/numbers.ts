import { forgetChoices, hasGrownByChoice, showsChoice } from "./chosen-lists.ts";
import { numbered, shared } from "./found.ts";
import { hands } from "./hands.ts";
import type { RecordWords } from "./headings.ts";
import { areOthers } from "./records.ts";

/** What an element said when it got its number. Lists fill one element with ever other entries. */
export interface Identity {
  identity: string;
  /** What stands around it, in its record. */
  words: readonly RecordWords[];
  /** Where several have its name: the part that belongs to this one alone, with its words. */
  row: { around: Element; words: string } | null;
}

/** The studio's run that gave the numbers: another one doesn't know them. */
let lastRun = "";
let known = new WeakMap<Element, Identity & { id: string }>();

export function identityOf(element: Element): Identity | undefined {
  return known.get(element);
}

/**
 * The numbers of all these elements, which go on from `lastNumber` and from whatever an earlier run of the studio has given.
 * An element keeps its number for as long as it says the same.
 */
export function giveNumbers(run: string, lastNumber: number, all: readonly (Identity & { element: Element })[]): { ids: string[]; lastNumber: number } {
  let last = lastNumber;
  if (lastRun !== run) {
    last = Math.max(last, shared.daravorLastNumber ?? 0);
    shared.__vyraElementMap = undefined;
    [lastRun, known] = [run, new WeakMap()];
  }
  // Forms react to what is filled in, and stay the same ones.
  const isOnlyFilledIn = hands.haveFilledIn && !hands.havePressed;
  Object.assign(hands, { haveFilledIn: false, havePressed: false });
  const isSame = (before: Identity | undefined, { element, identity, words }: (typeof all)[number]) => {
    if (before?.identity !== identity) return false;
    const lists = new Set(words.filter(({ owner, text }) => before.words.some((word) => word.owner === owner && hasGrownByChoice(word.text, text))).map(({ owner }) => owner));
    const withoutChoices = (all: readonly RecordWords[]) => all.filter(({ owner }) => !lists.has(owner) && !showsChoice(owner));
    return isOnlyFilledIn || !areOthers(element, withoutChoices(before.words), withoutChoices(words));
  };
  // Some pages draw everything anew all the time: what comes in an element's place, and says the same, takes over its number.
  const left = [...numbered()].filter(([, element]) => !element.isConnected);
  const ids = all.map((now) => {
    const before = known.get(now.element);
    if (before && isSame(before, now)) return before.id;
    const [gone, ...more] = left.filter(([, element]) => known.get(element)?.identity === now.identity);
    const isOnlyOne = () => more.length === 0 && all.filter(({ identity }) => identity === now.identity).length === 1;
    if (gone && isOnlyOne() && isSame(known.get(gone[1]), now)) return gone[0];
    last += 1;
    return String(last);
  });
  for (const [index, { element, identity, words, row }] of all.entries()) {
    const id = ids[index] as string;
    const before = known.get(element);
    // Between two records, a page may show none.
    const isEmptier = before?.id === id && !isOnlyFilledIn && before.words.length > words.length;
    known.set(element, { id, identity, row, words: isEmptier ? before.words : words });
  }
  forgetChoices();
  shared.__vyraElementMap = new Map(all.map(({ element }, index) => [ids[index] as string, element]));
  shared.daravorLastNumber = last;
  return { ids, lastNumber: last };
}
