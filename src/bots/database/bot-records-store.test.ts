/*
 * Checks how the store of bots' records merges, deletes, queries and shares what it holds, without
 * windows, host or disk. Each test gets a fresh store, a clock that moves only when told to, and a
 * list of the events sent so far. Two stores that take over copies of each other play two windows
 * or devices.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { recordKey, sharedBotId } from "#common/bots/bot-database.ts";
import type { BotDbChangeEvent } from "./bot-db-messages.ts";
import { BotRecordsStore } from "./bot-records-store.ts";

let database: BotRecordsStore;
let events: BotDbChangeEvent[];

beforeEach(() => {
  // Only the date stands still, so changes made in a row fall into the same millisecond unless a
  // test moves the clock.
  vi.useFakeTimers({ toFake: ["Date"] });
  database = new BotRecordsStore(() => {});
  events = [];
  database.subscribe((event) => events.push(event));
});

const add = (record: Record<string, unknown>, collection = "prices") => database.upsertRecord("shop", "tea", collection, record);
const idsOf = (query = {}, collection = "prices") => database.listRecords("shop", "tea", collection, query).map(({ id }) => id);

test("a record is merged, deleted and brought back, each time with a later version", () => {
  const { id } = add({ name: "Oolong", price: 9 }, "my list!");
  // Without an id, one is made from the collection's name: the space and the exclamation mark each
  // become an underscore, and digits and letters follow.
  expect(id).toMatch(/^my_list__\d+_[a-z\d]+$/);
  add({ id, price: 11 }, "my list!");
  expect(database.deleteRecord("shop", "tea", "my list!", id)).toBe(true);
  expect(idsOf({}, "my list!")).toEqual([]);

  // A deletion keeps the fields. Writing to the same id brings name and price back, as version 4
  // after the insert, the new price and the deletion.
  const { record, syncVersion } = add({ id, isBack: true }, "my list!");
  expect(record).toMatchObject({ name: "Oolong", price: 11, isBack: true });
  expect(syncVersion).toBe(4);
  // All of it falls into one millisecond, and the newer version must win elsewhere.
  const times = events.map((event) => "updatedAt" in event && event.updatedAt);
  // The set drops equal times, so two events with the same one would make the lists differ in
  // length.
  expect(times).toEqual([...new Set(times)].sort());
  // Deleting what isn't there sends no event, which leaves the four from above.
  expect(database.deleteRecord("shop", "tea", "prices", "missing")).toBe(false);
  expect(events).toHaveLength(4);
});

test("two windows that change different fields at once keep both, whichever hears first, and an older copy undoes nothing", () => {
  const { id } = add({ id: "oolong", price: 9, stock: 3 });
  const [other, old] = [new BotRecordsStore(() => {}), structuredClone(database.store)];
  other.takeOver(old);
  vi.advanceTimersByTime(1);
  add({ id, price: 11 });
  vi.advanceTimersByTime(1);
  other.upsertRecord("shop", "tea", "prices", { id, stock: 2 });
  // Copied before the other store hears of the new price, so that each side learns of the other's
  // change only through merging.
  const theirs = structuredClone(other.store);
  other.takeOver(structuredClone(database.store));
  database.takeOver(theirs);
  // The old copy still has price 9 and stock 3, and must lose both. The search below also shows
  // that the search text follows a merge.
  database.takeOver(old);
  for (const store of [database, other]) expect(store.listRecords("shop", "tea", "prices", { search: '"price":11,"stock":2' })).toMatchObject([{ price: 11, stock: 2 }]);
});

// Without `sortBy` the newest comes first, and this also settles ties: `a` and `d` both cost 9,
// and `d` is newer. Adding "name ASC" doesn't change that, so only the first sort field counts.
// Sizes "9.50 €" and "10" compare as numbers, "1 pot" as text after them. Days go by date in
// either notation, and names of places regardless of case and umlaut.
test("a query filters, searches and sorts, with what lacks the field at the end", () => {
  for (const record of [
    { id: "a", name: "Oolong", price: 9, kind: "tea", size: "10", day: "31.12.2026", from: "Österreich" },
    { id: "b", name: "Sencha", price: 7, kind: "tea", size: "9.50 €", day: "2.1.2027", from: "Zypern" },
    { id: "c", name: "Mug", kind: "ware", size: "", day: "2026-06-01", from: "oman" },
    { id: "d", name: 'Pot 5" high', price: 9, kind: "ware", size: "1 pot", from: "Panama" },
  ]) {
    // One millisecond apart, so that "newest first" has a definite order.
    vi.advanceTimersByTime(1);
    add(record);
  }
  // An empty filter value filters nothing, while the text "9" doesn't match the number 9. A
  // quotation mark is found although JSON escapes it. The query serves as the message when a case
  // fails.
  for (const [query, ids] of [
    [{}, ["d", "c", "b", "a"]],
    [{ sortBy: "price ASC" }, ["b", "d", "a", "c"]],
    [{ sortBy: "price ASC, name ASC" }, ["b", "d", "a", "c"]],
    [{ sortBy: "price" }, ["d", "a", "b", "c"]],
    [{ sortBy: "size ASC" }, ["b", "a", "d", "c"]],
    [{ sortBy: "size" }, ["d", "a", "b", "c"]],
    [{ sortBy: "day ASC" }, ["c", "a", "b", "d"]],
    [{ sortBy: "from ASC" }, ["c", "a", "d", "b"]],
    [{ filter: { kind: "tea", price: "" } }, ["b", "a"]],
    [{ filter: { price: "9" } }, []],
    [{ search: " OOLONG " }, ["a"]],
    [{ search: 'pot 5" HIGH' }, ["d"]],
    [{ limit: 1 }, ["d"]],
  ] as const) {
    expect(idsOf(query), JSON.stringify(query)).toEqual(ids);
  }
});

test("a field has any name but one that would change the record itself", () => {
  // `JSON.parse` makes "__proto__" a field like any other, whereas an object literal would set the
  // prototype. The store has to leave it out and keep "constructor".
  add(JSON.parse('{"id":"a","constructor":"Pérez","__proto__":{"price":9}}') as Record<string, unknown>);
  expect(database.listRecords("shop", "tea", "prices")).toEqual([{ id: "a", constructor: "Pérez", updatedAt: Date.now(), _updatedAt: Date.now() }]);
});

test("lists in another script stay apart", () => {
  // Both names have six letters, so replacing each foreign letter by an underscore would throw the
  // two lists together.
  for (const name of ["заказы", "товары"]) add({ id: name }, name);
  expect(idsOf({}, "заказы")).toEqual(["заказы"]);
});

test("an app sees its own live records and those that all bots share", () => {
  // A plain object already inherits something called "constructor", which must not be taken for an
  // existing list.
  add({ id: "a" }, "constructor");
  add({ id: "gone" });
  database.deleteRecord("shop", "tea", "prices", "gone");
  database.upsertRecord("shop", sharedBotId, "clients", { id: "ana" });
  database.upsertRecord("shop", "other", "secrets", { id: "b" });
  database.setState("shop", "tea", { a: 1 });
  database.setState("shop", "tea", { b: 2 });
  expect(database.getBotSnapshotForUi("shop", "tea")).toMatchObject({
    uiState: { a: 1, b: 2 },
    collections: { constructor: [{ id: "a" }] },
    sharedCollections: { clients: [{ id: "ana" }] },
  });
  // `toMatchObject` lets extra keys pass. This rules out an empty "prices" list left by the
  // deleted record, and the other bot's secrets.
  expect(Object.keys(database.getBotSnapshotForUi("shop", "tea").collections)).toEqual(["constructor"]);
  expect(events.at(-1)).toMatchObject({ type: "DARAVOR_WORKSPACE_STATE_PATCH", patch: { a: 1, b: 2 } });
});

test("of two versions the newer one stays, and of two of the same time the one that was here", () => {
  const entry = add({ id: "a", price: 9 });
  const key = recordKey("shop", "tea", "prices", "a");
  const loaded = (later: number) => ({ collections: { [key]: { ...entry, record: { id: "a", price: later }, updatedAt: entry.updatedAt + later } } });
  // The merge returns only what it took over: nothing at an equal time, the entry once it is a
  // millisecond newer.
  expect(database.mergeLoadedStore(loaded(0)).collections).toEqual({});
  expect(database.mergeLoadedStore(loaded(1)).collections).toHaveProperty([key]);
  expect(database.listRecords("shop", "tea", "prices")).toMatchObject([{ price: 1 }]);
});

test("no copy puts an entry beyond the owner's reach, and no record grows without end", () => {
  const entry = add({ id: "a", price: 9 });
  const key = recordKey("shop", "tea", "prices", "a");
  // With a time of 1e300 the copy would beat every later change by the owner, so it is refused
  // despite being newer.
  const newer = JSON.parse(`{ "collections": { "${key}": ${JSON.stringify({ ...entry, updatedAt: 1e300 })}, "__proto__": { "updatedAt": 1 } } }`) as object;
  expect(database.mergeLoadedStore(newer).collections).toEqual({});
  // The refusal comes before anything is stored, so the price of 9 survives.
  expect(() => add({ id: "a", photo: "x".repeat(16_000_000) })).toThrow("too much");
  expect(database.listRecords("shop", "tea", "prices")).toMatchObject([{ price: 9 }]);
});
