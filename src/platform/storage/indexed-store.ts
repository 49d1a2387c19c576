import { openDB, type DBSchema, type IDBPDatabase, type OpenDBCallbacks } from "idb";
import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";

export interface IndexedStore<Schema extends DBSchema> {
  /**
   * Runs the steps on the opened database. All that can go wrong there, a full disk or a browser
   * that allows no databases, comes back as the error.
   */
  run<Value>(steps: (database: IDBPDatabase<Schema>) => Promise<Value>): Promise<Outcome<{ value: Value }>>;
}

/** A database of the page, opened with its first use. `upgrade` builds each version from the one before. */
export function indexedStore<Schema extends DBSchema>({
  name,
  version,
  upgrade,
}: {
  name: string;
  version: number;
  upgrade: NonNullable<OpenDBCallbacks<Schema>["upgrade"]>;
}): IndexedStore<Schema> {
  let opening: Promise<IDBPDatabase<Schema>> | undefined;

  return {
    async run(steps) {
      try {
        opening ??= open();
        return { ok: true, value: await steps(await opening) };
      } catch (error) {
        return { ok: false, error: `"${name}" could not be used: ${reasonOf(error)}` };
      }
    },
  };

  function open(): Promise<IDBPDatabase<Schema>> {
    const forget = () => (opening = undefined);
    const database = openDB<Schema>(name, version, {
      upgrade,
      // A window with a newer version of the program waits for this one to let go.
      blocking: (_current, _wanted, event) => {
        forget();
        (event.target as IDBDatabase).close();
      },
      terminated: forget,
    });
    database.catch(forget);
    return database;
  }
}
