import { isRecord } from "#common/is-record.ts";
import { isGone, mergeTexts, noteChanges, type SharedRecord } from "#common/stored/merge-copies.ts";
import { isOwnersKey } from "#common/stored/owners-keys.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { keyValueStore } from "./key-value-store.ts";

/** How values stand in the store. `before` is what this window knows to stand there. */
interface StoredForm {
  textOf(value: unknown, before: string | null): string;
  /** Null where nothing has to stay. */
  textOfRemoved(before: string | null): string | null;
  /** Undefined for what was removed. Throws for what is no JSON. */
  read(text: string): unknown;
  /** The text of another window, with what it could not yet hear of this one. */
  takeOver(text: string, before: string): string;
}

const plainForm: StoredForm = {
  textOf: (value) => JSON.stringify(value),
  textOfRemoved: () => null,
  read: (text) => JSON.parse(text) as unknown,
  takeOver: (text) => text,
};

/** With the record stands what of it was changed when. Nobody but the store has to know of that. */
const ownersForm: StoredForm = {
  textOf: (value, before) => JSON.stringify(isRecord(value) ? copyFor(value, before) : value),
  textOfRemoved: (before) => JSON.stringify(copyFor({}, before)),
  read(text) {
    const stored: unknown = JSON.parse(text);
    if (isGone(stored)) return undefined;
    const { partTimes: _times, ...record } = isRecord(stored) ? stored : {};
    return isRecord(stored) ? record : stored;
  },
  takeOver: mergeTexts,
};

export function formOf(key: string): StoredForm {
  return isOwnersKey(key) ? ownersForm : plainForm;
}

/** What stands under one of the owner's keys, as others can merge it with their copy. */
export function copyForOthers<Item extends object>(key: string, record: Item): Item & SharedRecord {
  return copyFor(record, keyValueStore.read(key));
}

function copyFor<Item extends object>(record: Item, before: string | null): Item & SharedRecord {
  const known = parseJson(before ?? "");
  return noteChanges(isRecord(known) ? (known as Item) : undefined, record);
}
