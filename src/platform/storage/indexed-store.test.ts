/*
 * Drives indexedStore against the in-memory databases of fake-indexeddb, which this import puts in
 * place as globals. The tests share one database, "archive": the second expects the item and the
 * version that the first has left, so their order matters.
 */
import "fake-indexeddb/auto";
import type { DBSchema } from "idb";
import { expect, it, vi } from "vitest";
import { indexedStore } from "./indexed-store.ts";

interface Archive extends DBSchema {
  messages: { key: string; value: { id: string; session: string }; indexes: { by_session: string } };
}

const archiveOfVersion = (version: number) =>
  indexedStore<Archive>({
    name: "archive",
    version,
    upgrade(database, from) {
      // `from` is 0 for a new database, so the step from 1 to 2 builds nothing again and keeps the
      // items.
      if (from < 1) database.createObjectStore("messages", { keyPath: "id" }).createIndex("by_session", "session");
    },
  });

it("stores and finds, makes way for a newer version and says why an older one can't go on", async () => {
  const old = archiveOfVersion(1);
  await old.run((database) => database.put("messages", { id: "m1", session: "s1" }));
  const updated = archiveOfVersion(2);
  const found = await updated.run((database) => database.getAllFromIndex("messages", "by_session", "s1"));
  expect(found).toEqual({ ok: true, value: [{ id: "m1", session: "s1" }] });
  // The old store closed its connection for version 2; this run opens version 1 anew, which
  // IndexedDB refuses.
  expect(await old.run((database) => database.count("messages"))).toEqual({
    ok: false,
    error: expect.stringContaining('"archive" could not be used'),
  });
});

it("reports a browser that refuses, and tries again with the next use", async () => {
  const archive = archiveOfVersion(2);
  const refusal = vi.spyOn(indexedDB, "open").mockImplementation(() => {
    throw new DOMException("Access is denied.", "SecurityError");
  });
  expect(await archive.run((database) => database.count("messages"))).toMatchObject({ ok: false });
  refusal.mockRestore();
  expect(await archive.run((database) => database.count("messages"))).toEqual({ ok: true, value: 1 });
});
