/*
 * Turns what a page keeps in IndexedDB and in cache storage into short JSON text, by way of
 * DevTools calls. Both readers give "" when there is nothing to tell and a fixed text when a call
 * fails, so a failed read can be told from an empty one. ContentReader runs a read function passed
 * to it, and lets a burst of changes under one name share its reads.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { DevToolsSession } from "../../../browser/page-session.ts";

/** The newest ones stand at the end. */
const mostEntries = 20;
const longestAnswer = 500;
const unreadable = "(can't be read)";

/** The newest entries of a database's store. */
export async function readStore(session: DevToolsSession, { storageKey, databaseName, objectStoreName }: Protocol.Storage.IndexedDBContentUpdatedEvent): Promise<string> {
  const store = { storageKey, databaseName, objectStoreName };
  try {
    const { entriesCount } = await session.send("IndexedDB.getMetadata", store);
    // With 53 entries, 33 are skipped and the last 20 read; with 5, the lower bound of 0 keeps the
    // skip from going negative.
    const { objectStoreDataEntries: entries } = await session.send("IndexedDB.requestData", { ...store, skipCount: Math.max(0, entriesCount - mostEntries), pageSize: mostEntries });
    return entries.length === 0 ? "" : JSON.stringify(entries.map(({ value }) => valueOf(value)));
  } catch {
    return unreadable;
  }
}

function valueOf({ value, preview, description }: Protocol.Runtime.RemoteObject): unknown {
  // `??` lets 0, false and "" through as they are; an object that comes without its value falls
  // back to its preview.
  return value ?? (preview ? Object.fromEntries(preview.properties.map((property) => [property.name, property.value])) : description);
}

/** The newest answers that the page itself has written into a cache, with their addresses. What its servers have answered, they know. */
export async function readCache(session: DevToolsSession, { storageKey, cacheName }: Protocol.Storage.CacheStorageContentUpdatedEvent): Promise<string> {
  try {
    const { caches } = await session.send("CacheStorage.requestCacheNames", { storageKey });
    const { cacheId = "" } = caches.find((cache) => cache.cacheName === cacheName) ?? {};
    const { cacheDataEntries: entries } = await session.send("CacheStorage.requestEntries", { cacheId });
    // "default" marks a response that a script has built rather than fetched. Sorting by time puts
    // the newest last, where the slice below takes them.
    const own = entries.filter(({ responseType }) => responseType === "default").toSorted((one, other) => one.responseTime - other.responseTime);
    const answers = await Promise.all(own.slice(-mostEntries).map(async ({ requestURL, requestHeaders }) => {
      const { response } = await session.send("CacheStorage.requestCachedResponse", { cacheId, requestURL, requestHeaders });
      return [requestURL, Buffer.from(response.body, "base64").toString().slice(0, longestAnswer)] as const;
    }));
    return answers.length === 0 ? "" : JSON.stringify(Object.fromEntries(answers));
  } catch {
    return unreadable;
  }
}

const restMs = 20;

/** Some pages change what they keep all the time: it is read once for all changes that have come meanwhile. */
export class ContentReader {
  readonly #changed = new Map<string, { isOfPress: boolean; isRead: boolean }>();

  async read(name: string, isOfPress: boolean, read: () => Promise<string>, tell: (value: string, isOfPress: boolean) => void): Promise<void> {
    const known = this.#changed.get(name);
    const change = known ?? { isOfPress, isRead: false };
    change.isOfPress ||= isOfPress;
    change.isRead = false;
    // The loop already running for this name sees the change through the shared object, and goes
    // on with the first caller's `read` and `tell`.
    if (known) return;
    this.#changed.set(name, change);
    while (!change.isRead) {
      const wasOfPress = change.isOfPress;
      // Both are reset before the read starts: a change that arrives during it clears `isRead`
      // again and gets another round. Reset afterwards, it would be lost.
      [change.isRead, change.isOfPress] = [true, false];
      tell(await read(), wasOfPress);
      await sleep(restMs, undefined, { ref: false });
    }
    this.#changed.delete(name);
  }
}
