import { middleCut } from "#common/text/middle-cut.ts";
import { found, frames } from "../found.ts";
import { groupBy } from "../group-by.ts";
import { describe, wordsBehind, wordsOfLabels } from "../names.ts";
import { isSecret } from "../secrets.ts";
import { nameInGroup } from "../writing/name-in-group.ts";
import { textGoneFrom } from "./left-entries.ts";
import { notesAtField } from "./notes-at-field.ts";
import { choices, fields, textOf } from "./parts.ts";

const pressed = "[aria-pressed=true], [aria-selected=true], [aria-current=date]";
const written = `${fields}, [role=slider]`;
const [mostEntries, longestText] = [60, { head: 700, tail: 300, note: () => " […] " }];
const [longestRow, fewestAlike] = [200, 5];
const elsewhere = { most: 6, longest: 80 };

/** What stands in the fields of a place, and what is chosen there. No secrets. */
export function entriesIn(holder: Element | null): string[] {
  const all = [...(holder?.querySelectorAll(`${written}, ${choices}, ${pressed}`) ?? [])].filter(isInSight);
  return all.length <= mostEntries ? all.flatMap(tellEntry) : tellMany(all);
}

/** Of hundreds of fields, nobody would read to the one that isn't like the rest: it comes first, with its row. */
function tellMany(all: readonly Element[]): string[] {
  const groups = [...groupBy(all.filter((entry) => !isSecret(entry)), valueOf)].filter(([value]) => value !== "" && !/^[0.,]+$/.test(value));
  return groups.toSorted(([, one], [, other]) => one.length - other.length).slice(0, mostEntries).flatMap(([, alike]) => {
    const [first, ...others] = alike;
    const isRare = others.length < fewestAlike;
    return isRare ? alike.flatMap((entry) => tellEntry(entry).map((told) => told + rowAround(entry, told))) : tellEntry(first as Element).map((told) => `${told} (and ${others.length} more like that)`);
  }).slice(0, mostEntries);
}

/** What is written or chosen there, "" for nothing. */
function valueOf(entry: Element): string {
  if (!entry.matches(`${choices}, ${pressed}`)) return textOf(entry);
  return isOn(entry) ? captionOf(entry) : "";
}

function captionOf(entry: Element): string {
  return ((entry as HTMLInputElement).labels?.[0] ?? entry).textContent?.trim() || describe(entry).label;
}

function rowAround(entry: Element, told: string): string {
  const words = wordsOver(entry, told);
  return words && ` (in: ${words})`;
}

/** The words of the smallest place around an entry that say more than its own. */
function wordsOver(entry: Element, told: string): string {
  for (let place = entry.parentElement; place; place = place.parentElement) {
    const words = (place.textContent ?? "").replace(/\s+/g, " ").trim();
    if (words.length > longestRow) return "";
    if (/\p{L}/u.test(words) && !told.includes(words)) return words;
  }
  return "";
}

function isInSight(entry: Element): boolean {
  return entry.getClientRects().length > 0;
}

function tellEntry(entry: Element): string[] {
  if (isSecret(entry)) return [];
  const { label } = describe(entry);
  if (entry.matches(`${choices}, ${pressed}`)) return isOn(entry) ? [label || `ticked: ${wordsOver(entry, "") || "a box without words"}`] : [];
  const text = [...((entry as HTMLSelectElement).selectedOptions ?? [])].map(nameInGroup).join(", ") || textOf(entry) || (entry.ariaValueText ?? entry.ariaValueNow ?? "");
  const gone = textGoneFrom(entry);
  const notes = notesAtField(entry, label);
  return text && text !== label ? [`${label}${notes && ` (${notes})`}: ${middleCut(text, longestText)}${gone && ` (in place of what stood there: ${gone})`}`] : [];
}

export function isOn(entry: Element): boolean {
  return (entry as HTMLInputElement).checked || entry.matches(`[aria-checked=true], ${pressed}`);
}

/** What a script may send as well: it stands outside of the form, in a frame of the same site, in a closed part, or in a panel that isn't open. */
export function entriesElsewhere(part: Element, holder: Element | null): string[] {
  const top = part.getBoundingClientRect().top;
  const places = new Set([document, ...found.usable.map((element) => element.getRootNode() as Document | ShadowRoot)]);
  const inFrames = frames().flatMap((frame) => {
    const inner = (frame as HTMLIFrameElement).contentDocument;
    return inner && isInSight(frame) ? [{ place: inner, offset: frame.getBoundingClientRect().top }] : [];
  });
  const entries = [...[...places].map((place) => ({ place, offset: 0 })), ...inFrames].flatMap(({ place, offset }) => {
    return [...place.querySelectorAll(`${written}, ${choices}`)].flatMap((entry) => {
      const isInside = holder?.contains(entry) ?? false;
      if (entry === part || isInside === isInSight(entry) || (isInside && ![...wordsOfLabels(entry), wordsBehind(entry)].some((words) => words?.trim()))) return [];
      return [{ entry, distance: Math.abs(entry.getBoundingClientRect().top + offset - top) }];
    });
  });
  const told = new Set<string>();
  for (const { entry } of entries.toSorted((one, other) => one.distance - other.distance)) {
    for (const text of tellEntry(entry)) told.add(text.slice(0, elsewhere.longest));
    if (told.size >= elsewhere.most) break;
  }
  return [...told];
}
