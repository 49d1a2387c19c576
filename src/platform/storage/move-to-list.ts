import type { StoredState } from "./stored-record.ts";

/** What an earlier version has stored as one value goes into a list that the owner's other browsers share. */
export function moveToList<Item extends object>(earlier: StoredState<readonly Item[]>, list: StoredState<readonly Item[]>, idOf: (item: Item) => string): void {
  const items = earlier.getState();
  if (items.length === 0) return;
  const isStored = list.update((known) => [...known, ...items.filter((item) => !known.some((other) => idOf(other) === idOf(item)))]);
  if (isStored) earlier.update(() => []);
}
