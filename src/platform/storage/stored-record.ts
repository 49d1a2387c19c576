import type { z } from "zod";
import { observable, type Observable } from "../state/observable.ts";
import { keyValueStore } from "./key-value-store.ts";
import { StoredText } from "./stored-text.ts";

/** State that all windows share and that outlasts them. */
export interface StoredState<State> extends Observable<State> {
  /**
   * Applies the change to what is stored at this moment and stores the result at once. The change
   * makes new objects of what it alters, and may be called twice.
   * False when the store is full: it keeps the old value, while this window goes on with the new one.
   * Storing 100 kB takes milliseconds, so what streams in belongs in an `observable` until it rests.
   */
  update(change: (current: State) => State): boolean;
}

/**
 * One value under one key: settings, a choice, the task in hand. When two windows change it within
 * the same few milliseconds, the later wins; a list that several windows add to is a `storedList`.
 */
export function storedRecord<Value extends object | string | number | boolean | null>({
  key,
  schema,
  initial,
}: {
  key: string;
  schema: z.ZodType<Value>;
  /** The value while nothing readable is stored. */
  initial: Value;
}): StoredState<Value> {
  const stored = new StoredText(key, schema);
  const state = observable<Value>(initial);
  let isLoaded = false;

  return {
    getState: () => loadedState().getState(),
    subscribe: (listener) => loadedState().subscribe(listener),
    update(change) {
      loadedState();
      takeStored();
      const next = change(state.getState());
      const isStored = stored.write(next);
      state.update(next);
      return isStored;
    },
  };

  /** Loads with the first use, so that importing a service reads nothing. */
  function loadedState() {
    if (!isLoaded) {
      isLoaded = true;
      keyValueStore.onChange(key, takeStored);
      takeStored();
    }
    return state;
  }

  function takeStored(): void {
    if (stored.reread()) state.update(stored.value === undefined ? initial : stored.value);
  }
}
