// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { collectionNameOf } from "../../database/bot-records-store.ts";
import { openAppDatabase } from "./app-database.ts";

interface Database {
  listRecords: (collectionName: unknown, options?: object) => Record<string, unknown>[];
  upsertRecord: (collectionName: unknown, record: object) => { id: string };
  deleteRecord: (collectionName: unknown, recordId: string) => void;
}

it("takes what a page's form gives, and asks for what the studio then keeps under the same names", async () => {
  const asked = vi.spyOn(parent, "postMessage").mockImplementation(() => {});
  openAppDatabase({ workspaceId: "shop", botId: "mats", state: {}, collections: {}, sharedCollections: {} });
  const { daraVorDb } = globalThis as unknown as { daraVorDb: Database };

  const { id } = daraVorDb.upsertRecord("", { id: "", name: 'Mat 24"', kind: "mat" });
  const other = daraVorDb.upsertRecord(undefined, { id: "", name: "Sleeve" });
  expect(daraVorDb.listRecords("", { filter: { kind: "" } })).toHaveLength(2);
  expect(daraVorDb.listRecords("", { search: 'mat 24"' })).toMatchObject([{ id }]);
  daraVorDb.deleteRecord(undefined, id);
  await Promise.resolve();
  for (const name of ["my list!", "заказы 2"]) {
    daraVorDb.upsertRecord(name, { id: "a" });
    await Promise.resolve();
    expect(asked.mock.lastCall?.[0]).toMatchObject([{ collectionName: collectionNameOf(name) }]);
  }
  expect(asked.mock.calls.slice(0, 1)).toMatchObject([[[
    { collectionName: "items", record: { id: expect.stringMatching(/^items_/) as string, name: 'Mat 24"' } },
    { collectionName: "items", record: { id: other.id, name: "Sleeve" } },
    { collectionName: "items", recordId: id },
  ], "*"]]);
});
