import { observable } from "../state/observable.ts";

/** The keys whose last text found no room in a full store. */
export const keysWithoutRoom = observable<readonly string[]>([]);

/** Stands in for the store where the browser forbids it. */
const heldInMemory = new Map<string, string>();
let tellOwnChange: (key: string) => void = () => {};

/** The texts that every window of the program shares. Nothing here throws. */
export const keyValueStore = {
  read(key: string): string | null {
    const storage = pageStorage();
    return storage ? storage.getItem(key) : (heldInMemory.get(key) ?? null);
  },

  /** False when the text won't outlast this page: a full store keeps the old text, a forbidden one holds nothing. */
  write(key: string, text: string): boolean {
    const storage = pageStorage();
    if (!storage) {
      heldInMemory.set(key, text);
      return false;
    }
    try {
      storage.setItem(key, text);
      noteRoom(key, true);
      tellOwnChange(key);
      return true;
    } catch (error) {
      console.error(`[DaraVor Storage] "${key}" could not be stored`, error);
      noteRoom(key, false);
      return false;
    }
  },

  remove(key: string): void {
    noteRoom(key, true);
    if (keyValueStore.read(key) === null) return;
    pageStorage()?.removeItem(key);
    heldInMemory.delete(key);
    tellOwnChange(key);
  },

  /** Takes over what isn't a change of this window. Its listeners hear of that as of those of other windows. */
  takeOver(key: string, text: string): void {
    const tell = tellOwnChange;
    tellOwnChange = () => {};
    const isStored = keyValueStore.write(key, text);
    tellOwnChange = tell;
    if (isStored) dispatchEvent(new StorageEvent("storage", { key }));
  },

  /** Tells one listener of each key that this window changes. */
  followOwnChanges(listener: (key: string) => void): void {
    tellOwnChange = listener;
  },

  /** The stored keys that begin with "key/". */
  keysBelow(key: string): string[] {
    const storage = pageStorage();
    const keys = storage ? Object.keys(storage) : [...heldInMemory.keys()];
    return keys.filter((stored) => stored.startsWith(`${key}/`));
  },

  /**
   * Tells when another window changes the key or one below it. The listener gets the changed key,
   * or null when any of them may have changed.
   */
  onChange(key: string, listener: (changedKey: string | null) => void): () => void {
    const end = new AbortController();
    const tell = ({ key: changed }: StorageEvent) => {
      if (changed === null || changed === key || changed.startsWith(`${key}/`)) listener(changed);
    };
    addEventListener("storage", tell, { signal: end.signal });
    // A page that the browser had laid aside was told of nothing meanwhile.
    addEventListener("pageshow", (event) => event.persisted && listener(null), { signal: end.signal });
    return () => end.abort();
  },
};

function noteRoom(key: string, hasRoom: boolean): void {
  if (keysWithoutRoom.getState().includes(key) !== hasRoom) return;
  keysWithoutRoom.update((keys) => (hasRoom ? keys.filter((other) => other !== key) : [...keys, key]));
}

function pageStorage(): Storage | null {
  try {
    return globalThis.localStorage ?? null;
  } catch {
    return null;
  }
}
