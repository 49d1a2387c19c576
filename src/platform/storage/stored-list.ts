import type { z } from "zod";
import { observable } from "../state/observable.ts";
import { keyValueStore } from "./key-value-store.ts";
import type { StoredState } from "./stored-record.ts";
import { StoredText } from "./stored-text.ts";

/**
 * A list that several windows change at the same time. Every item has a key of its own, "key/id",
 * and an update writes only the items it changed. One key for the whole list would lose items:
 * browsers pass stored texts on to other windows with a delay, even under a Web Lock, so a window
 * writes an old list over a newer one without a chance to notice.
 */
export function storedList<Item extends object>({
  key,
  schema,
  idOf,
  compare = () => 0,
}: {
  key: string;
  schema: z.ZodType<Item>;
  idOf: (item: Item) => string;
  /** The order of the list. Items that compare equal stand in the order of their ids. */
  compare?: (one: Item, other: Item) => number;
}): StoredState<readonly Item[]> {
  /** The items in the store that this version can read, by id. */
  const stored = new Map<string, StoredText<Item>>();
  const toTake = new Set<string>();
  const state = observable<readonly Item[]>([]);
  let isLoaded = false;

  return {
    getState: () => loadedState().getState(),
    subscribe: (listener) => loadedState().subscribe(listener),
    update(change) {
      let next = change(loadedState().getState());
      if (takeStored(differences(next).keys())) next = change(state.getState());
      const isStored = store(differences(next));
      state.update((current) => (next === current ? current : inOrder(next)));
      return isStored;
    },
  };

  /** Loads with the first use, so that importing a service reads nothing. */
  function loadedState() {
    if (!isLoaded) {
      isLoaded = true;
      keyValueStore.onChange(key, (changedKey) => takeSoon(changedKey === null ? allIds() : [idIn(changedKey)]));
      takeStored(allIds());
    }
    return state;
  }

  /** A hundred items of another window come as a hundred events; subscribers hear of them once. */
  function takeSoon(ids: string[]): void {
    if (toTake.size === 0) {
      setTimeout(() => {
        const waiting = [...toTake];
        toTake.clear();
        takeStored(waiting);
      });
    }
    for (const id of ids) toTake.add(id);
  }

  /** Takes over what other windows made of these items; true when any of that is new to this one. */
  function takeStored(ids: Iterable<string>): boolean {
    const taken = new Map<string, Item | undefined>();
    for (const id of ids) {
      const text = textOf(id);
      if (!text.reread()) continue;
      taken.set(id, text.value);
      if (text.value) stored.set(id, text);
      else stored.delete(id);
    }
    if (taken.size === 0) return false;
    const others = state.getState().filter((item) => !taken.has(idOf(item)));
    state.update(inOrder([...others, ...[...taken.values()].filter((item) => item !== undefined)]));
    return true;
  }

  /** What a list changes in the store, by id; undefined is to be removed. Also what found no room before. */
  function differences(items: readonly Item[]): Map<string, Item | undefined> {
    const changed = items.filter((item) => stored.get(idOf(item))?.value !== item);
    const ids = new Set(items.map(idOf));
    const removed = [...stored.keys()].filter((id) => !ids.has(id));
    // Removals come first, for they make room.
    return new Map([...removed.map((id) => [id, undefined] as const), ...changed.map((item) => [idOf(item), item] as const)]);
  }

  function store(changes: Map<string, Item | undefined>): boolean {
    let isStored = true;
    for (const [id, item] of changes) {
      const text = textOf(id);
      if (!item) text.remove();
      else if (!text.write(item)) isStored = false;
      if (text.value) stored.set(id, text);
      else stored.delete(id);
    }
    return isStored;
  }

  function inOrder(items: readonly Item[]): Item[] {
    return items.toSorted((one, other) => compare(one, other) || (idOf(one) < idOf(other) ? -1 : 1));
  }

  function textOf(id: string): StoredText<Item> {
    return stored.get(id) ?? new StoredText(`${key}/${id}`, schema);
  }

  function idIn(itemKey: string): string {
    return itemKey.slice(key.length + 1);
  }

  function allIds(): string[] {
    return [...new Set([...stored.keys(), ...keyValueStore.keysBelow(key).map(idIn)])];
  }
}
