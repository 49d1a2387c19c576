/*
 * Describes the tables that a web page keeps in IndexedDB by their names and field types. Over the
 * DevTools session it asks for the databases, then for the stores of each, then for one record of
 * each store. That record is serialised inside the page with its texts blanked, and only the
 * result comes over to be described.
 */
import type { DevToolsSession } from "../../browser/page-session.ts";
import { describeFields, type Fields } from "./describe-fields.ts";
import { ownFields, type Entity } from "./find-entities.ts";
import { isValue } from "./general-path.ts";

interface Store {
  securityOrigin: string;
  databaseName: string;
  objectStoreName: string;
}

const mostDatabases = 10;
const mostStores = 40;
const mostKeys = 40;
/** Runs with a record as `this`: its texts stay in the page. */
const recordWithoutTexts = `function () {
  return JSON.stringify(this, (key, value) => typeof value !== "string" ? value : /^\\d{4}-\\d\\d-\\d\\d/.test(value) ? "2000-01-01" : "");
}`;

/** The tables that the page keeps in the browser, each with the fields of its first record. */
export async function readDatabases(session: DevToolsSession, securityOrigin: string): Promise<Entity[]> {
  const { databaseNames } = await session.send("IndexedDB.requestDatabaseNames", { securityOrigin });
  const tables = await Promise.all(databaseNames.slice(0, mostDatabases).map(async (databaseName) => {
    const { databaseWithObjectStores } = await session.send("IndexedDB.requestDatabase", { securityOrigin, databaseName });
    return Promise.all(databaseWithObjectStores.objectStores.map(async ({ name, keyPath, indexes }) => {
      // A key path can be one text, a list or nothing: `{ string: "id" }` gives one key, `{ array:
      // ["a", "b"] }` gives two, and a store without one adds none.
      const keyPaths = [keyPath, ...indexes.map((index) => index.keyPath)].flatMap(({ string, array = [] }) => (string ? [string] : array));
      const keys = keyPaths.filter((key) => !isValue(key)).slice(0, mostKeys);
      const fields = await readFirstRecord(session, { securityOrigin, databaseName, objectStoreName: name }).catch(() => ({}));
      // The record's fields come last and replace `key` by a real type, so an `id` that the record
      // holds as a number ends as `number`. Where no record could be read, the keys remain.
      return { name, fields: { ...Object.fromEntries(keys.map((key) => [key, "key"])), ...fields } };
    }));
  }));
  // Some name a table after who has signed in.
  return tables.flat().filter(({ name }) => !isValue(name)).slice(0, mostStores);
}

async function readFirstRecord(session: DevToolsSession, store: Store): Promise<Fields> {
  const { objectStoreDataEntries: [first] } = await session.send("IndexedDB.requestData", { ...store, skipCount: 0, pageSize: 1 });
  const { objectId } = first?.value ?? {};
  // An empty store has no first entry, and a plain value has no object id: neither has fields.
  if (!objectId) return {};
  const { result } = await session.send("Runtime.callFunctionOn", { objectId, functionDeclaration: recordWithoutTexts });
  // Lets the page free the record. It isn't waited for, and its failure doesn't spoil the fields
  // already read.
  session.send("Runtime.releaseObject", { objectId }).catch(() => {});
  return ownFields(describeFields(JSON.parse(String(result.value))));
}
