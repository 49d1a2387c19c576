/*
 * Keeps a few whole values in IndexedDB, each under a fixed name. Reading takes one request, while
 * a change reads and writes within a single transaction, so that windows can't overwrite each
 * other's work.
 */
import type { DBSchema } from "idb";
import type { Outcome } from "#common/operations/operation-types.ts";
import { indexedStore } from "#platform/storage/indexed-store.ts";

interface DocumentSchema extends DBSchema {
  documents: { key: string; value: unknown };
}

const store = indexedStore<DocumentSchema>({
  name: "daravor_bot_workspace",
  version: 1,
  // The store has no key path, so each `put` must bring the name along.
  upgrade: (database) => void database.createObjectStore("documents"),
});

type DocumentName = "root" | "face_bundles_v1" | "custom_face_library_v1";

export function readDocument(name: DocumentName): Promise<Outcome<{ value: unknown }>> {
  return store.run((database) => database.get("documents", name));
}

/** Makes the document's next version of the stored one. No other window writes in between. */
export function changeDocument(name: DocumentName, change: (stored: unknown) => unknown): Promise<Outcome<{ value: unknown }>> {
  return store.run(async (database) => {
    const transaction = database.transaction("documents", "readwrite");
    // `change` has to return its result at once: a promise can't be stored.
    const next = change(await transaction.store.get(name));
    await transaction.store.put(next, name);
    // A finished `put` can still be rolled back; only this tells that it's committed.
    await transaction.done;
    return next;
  });
}
