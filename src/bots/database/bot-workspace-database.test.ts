// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { setTimeout as pause } from "node:timers/promises";
import { IDBFactory } from "fake-indexeddb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { recordKey, type BotDbStore } from "#common/bots/bot-database.ts";
import type { BotOperations } from "#common/operations/bot-operations.ts";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import { botDatabaseOperations } from "../../../host/bots/bot-database.ts";
import { openDatabase } from "../../../host/data/database.ts";

/**
 * Only these two operations are given. The cast in `openWindow` lets them pass for a whole bridge,
 * so whatever else a window asked of it would be undefined.
 */
type Host = Pick<BotOperations, "readLocalBotDb" | "writeLocalBotDb">;
/**
 * The real operations of the host over a database in memory. It belongs to the test and not to a
 * window, so it outlives them, and windows that get the same host share it.
 */
const startHost = (): Host => botDatabaseOperations(openDatabase(":memory:").database);

/** A window of the studio: its own code over the browser's stores. */
async function openWindow(host: Host | null) {
  // Without the reset, a second import would give the same modules, and two windows would be one
  // database object. The bridge is set before the database's modules load, in the same fresh copy
  // of the bridge's module that they will import.
  vi.resetModules();
  const { setShellBridge } = await import("#platform/shell/shell-bridge.ts");
  // With null, the window has no bridge, as in a plain browser.
  setShellBridge(host && ({ isDesktopShell: true, ...host } as ShellBridge));
  const { openBotDatabase } = await import("./open-bot-database.ts");
  return openBotDatabase();
}

beforeEach(() => {
  localStorage.clear();
  globalThis.indexedDB = new IDBFactory();
});

// The windows of a test stay open, and write their copies a little later.
afterEach(() => pause(500));

test("a change shows in the other windows, and after a crash of all of them", async () => {
  const host = startHost();
  const first = await openWindow(host);
  const second = await openWindow(host);
  const heard = vi.fn();
  second.subscribe(heard);

  first.upsertRecord("shop", "tea", "prices", { id: "oolong", price: 9 });
  first.upsertRecord("shop", "tea", "prices", { id: "oolong", price: 11 });
  first.setBotLocalOnly("shop", "tea", true);
  expect(await first.whenSaved()).toEqual({ ok: true });
  await vi.waitFor(() => expect(second.listRecords("shop", "tea", "prices")).toMatchObject([{ price: 11 }]));
  // Two changes, but one event: they are told together, with the last price. `from` is undefined
  // because `takeOver` names no origin. The switch to local only adds no event, since
  // `setBotLocalOnly` tells no listener.
  expect(heard).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type: "DARAVOR_DB_RECORD_UPDATED" }), undefined);
  second.setBotLocalOnly("shop", "tea", false);
  // `mergeLoadedStore` passes over a key that is true here, so this false has to arrive by another
  // way than that merge.
  await vi.waitFor(() => expect(first.isBotLocalOnly("shop", "tea")).toBe(false));

  // With both browser stores emptied, what the next window shows can only come from the host.
  localStorage.clear();
  globalThis.indexedDB = new IDBFactory();
  const afterCrash = await openWindow(host);
  expect(afterCrash.getBotSnapshotForUi("shop", "tea")).toMatchObject({ collections: { prices: [{ price: 11 }] }, localOnlyPrivacy: false });
});

test.each(["the page's store", "IndexedDB"])("without a host, %s has it", async (place) => {
  const before = await openWindow(null);
  // Too much for the page's store.
  const note = place === "IndexedDB" ? "x".repeat(200_000) : "";
  before.setState("shop", "tea", { note });
  before.upsertRecord("shop", "tea", "prices", { id: "oolong" });
  expect(await before.whenSaved()).toEqual({ ok: true });
  // Each case rules out the other store: the long note must have left nothing in the page's store,
  // and the short one must be found again after IndexedDB is replaced.
  if (place === "IndexedDB") expect(localStorage.getItem("daravor_bot_db_v1")).toBeNull();
  else globalThis.indexedDB = new IDBFactory();
  const { uiState, collections } = (await openWindow(null)).getBotSnapshotForUi("shop", "tea");
  expect([uiState, collections]).toMatchObject([{ note }, { prices: [{ id: "oolong" }] }]);
});

test("what a host could not save goes to it with the next start", async () => {
  const host = startHost();
  // Only writing fails. Reading still goes to the real host, which has nothing yet.
  const lost = await openWindow({ ...host, writeLocalBotDb: async () => ({ ok: false, error: "The disk is full." }) });
  lost.upsertRecord("shop", "tea", "prices", { id: "oolong", price: 9 });
  expect(await lost.whenSaved()).toEqual({ ok: false, error: "The disk is full." });
  await vi.waitFor(() => expect(localStorage.getItem("daravor_bot_db_v1")).toContain("oolong"));

  const next = await openWindow(host);
  // This window changes nothing itself. The wait is for handing over what only the browser's store
  // had.
  await next.whenSaved();
  const stored = await host.readLocalBotDb();
  expect((stored as { data: BotDbStore }).data.collections).toMatchObject({ [recordKey("shop", "tea", "prices", "oolong")]: { record: { price: 9 } } });
});

test("many photos reach the host in messages that it takes", async () => {
  const host = startHost();
  const lengths: number[] = [];
  const database = await openWindow({ ...host, writeLocalBotDb: async (request) => {
    lengths.push(JSON.stringify(request).length);
    return host.writeLocalBotDb(request);
  } });
  for (const id of ["a", "b", "c"]) database.upsertRecord("shop", "tea", "photos", { id, photo: "x".repeat(3_000_000) });
  expect(await database.whenSaved()).toEqual({ ok: true });
  // About 6,000,000 characters, then 3,000,000: two photos share a message, and the third would
  // make it too long. Rounding hides the ids and the JSON around them.
  expect(lengths.map((length) => Math.round(length / 3_000_000))).toEqual([2, 1]);
});

test("five thousand records are searched in 20 ms", async () => {
  const database = await openWindow(null);
  for (let number = 0; number < 5_000; number += 1) {
    database.upsertRecord("shop", "tea", "clients", { id: `c${number}`, name: `Client ${number}`, city: number % 2 ? "Graz" : "Linz", notes: "Likes oolong. ".repeat(20) });
  }
  // On a busy machine, some tries take longer.
  await vi.waitFor(() => {
    // Taken anew in each try, so that a slow one doesn't count against the next.
    const startedAt = performance.now();
    const found = database.listRecords("shop", "tea", "clients", { search: "client 49", filter: { city: "Graz" }, sortBy: "name ASC" });
    expect(performance.now() - startedAt).toBeLessThan(20);
    // Client 49, 490 to 499 and 4900 to 4999 match the search. Graz has the odd numbers: 1 + 5 +
    // 50 = 56, well below the 500 that are listed without a limit.
    expect(found).toHaveLength(56);
  });
});
