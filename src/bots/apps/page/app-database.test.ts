// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from "vitest";
import { collectionNameOf } from "../../database/bot-records-store.ts";
import { openAppDatabase } from "./app-database.ts";

/**
 * Opens an app's database in the test's own window and works it through the global `daraVorDb`, as
 * a page would. No frame is around it, so `parent` is that same window: a spy on `postMessage`
 * catches what the page asks of the studio, and message events with `parent` as their source bring
 * changes from outside. The page's own changes are told by a timer, hence the short waits, while
 * those from outside are told within the event unless the owner is busy.
 */
interface Database {
  listRecords: (collectionName: unknown, options?: object) => Record<string, unknown>[];
  upsertRecord: (collectionName: unknown, record: object) => { id: string };
  deleteRecord: (collectionName: unknown, recordId: string) => void;
  onChange: (listener: () => void) => () => void;
}

it("takes what a page's form gives, and asks for what the studio then keeps under the same names", async () => {
  const asked = vi.spyOn(parent, "postMessage").mockImplementation(() => {});
  openAppDatabase({ workspaceId: "shop", botId: "mats", state: {}, collections: {}, sharedCollections: {} });
  const { daraVorDb } = globalThis as unknown as { daraVorDb: Database };

  const { id } = daraVorDb.upsertRecord("", { id: "", name: 'Mat 24"', kind: "mat" });
  const other = daraVorDb.upsertRecord(undefined, { id: "", name: "Sleeve" });
  // An empty filter value asks for nothing, so the sleeve, which has no `kind`, is found too.
  expect(daraVorDb.listRecords("", { filter: { kind: "" } })).toHaveLength(2);
  expect(daraVorDb.listRecords("", { search: 'mat 24"' })).toMatchObject([{ id }]);
  daraVorDb.upsertRecord("prices", { id: "mat", price: 12 });
  // `NaN` is taken out before the record is merged, so the 12 stays and the request carries just
  // the id.
  daraVorDb.upsertRecord("prices", { id: "mat", price: Number.NaN });
  expect(daraVorDb.listRecords("prices")).toEqual([{ id: "mat", price: 12 }]);
  daraVorDb.deleteRecord(undefined, id);
  // Requests leave together in a microtask: after this wait, the five made so far are in one
  // message.
  await Promise.resolve();
  // The page has its own rule for names, which must agree with `collectionNameOf`: `my list!`
  // becomes `my_list_`, and `заказы 2`, having no Latin letter, becomes `заказы_2`.
  for (const name of ["my list!", "заказы 2"]) {
    daraVorDb.upsertRecord(name, { id: "a" });
    await Promise.resolve();
    expect(asked.mock.lastCall?.[0]).toMatchObject([{ collectionName: collectionNameOf(name) }]);
  }
  expect(asked.mock.calls.slice(0, 1)).toMatchObject([[[
    { collectionName: "items", record: { id: expect.stringMatching(/^items_/) as string, name: 'Mat 24"' } },
    { collectionName: "items", record: { id: other.id, name: "Sleeve" } },
    { record: { price: 12 } }, { record: { id: "mat" } },
    { collectionName: "items", recordId: id },
  ], "*"]]);
});

it("shows at once what its owner adds or deletes, but not under his hands", async () => {
  vi.spyOn(parent, "postMessage").mockImplementation(() => {});
  openAppDatabase({ workspaceId: "shop", botId: "mats", state: {}, collections: { jobs: [{ id: "a" }, { id: "b" }] }, sharedCollections: {} });
  const { daraVorDb } = globalThis as unknown as { daraVorDb: Database };
  const draw = vi.fn(() => {
    const rows = daraVorDb.listRecords("jobs").map(({ id }) => `<input id="${String(id)}">`);
    document.body.innerHTML = rows.join("");
    daraVorDb.upsertRecord("sums", { id: "jobs", count: rows.length });
  });
  const shown = () => [...document.querySelectorAll("input")].map(({ id }) => id).join(" ");
  const rest = () => new Promise((resolve) => setTimeout(resolve, 5));
  draw();
  // The first drawing writes its sum outside of any telling, so that change waits for the timer.
  // It has to pass before `draw` listens, or there would be one drawing more than the 3 counted
  // below.
  await rest();
  onTestFinished(daraVorDb.onChange(draw));

  const press = (name: string, on: EventTarget = document.body) => on.dispatchEvent(new Event(name, { bubbles: true }));
  press("pointerdown");
  // The record is gone at once, but the timer finds the pointer down and leaves the change for
  // `pointerup`.
  daraVorDb.deleteRecord("jobs", "a");
  await rest();
  expect(shown()).toBe("a b");
  press("pointerup");
  await rest();
  expect(shown()).toBe("b");

  const field = document.querySelector("input") as HTMLInputElement;
  field.focus();
  press("input", field);
  // Of each list only the latest change waits to be told, so two new records make one drawing.
  for (const id of ["c", "d"]) daraVorDb.upsertRecord("jobs", { id });
  await rest();
  expect(shown()).toBe("b");
  press("change", field);
  await rest();
  expect([shown(), document.activeElement?.id]).toEqual(["b c d", "b"]);
  expect(draw).toHaveBeenCalledTimes(3);

  // Many pages wait for their records.
  onTestFinished(daraVorDb.onChange(() => void Promise.resolve().then(() => Promise.resolve()).then(draw)));
  daraVorDb.upsertRecord("jobs", { id: "e" });
  await rest();
  await rest();
  expect([shown(), document.activeElement?.id]).toEqual(["b c d e", "b"]);
  daraVorDb.upsertRecord("jobs", { id: "f" });
  await new Promise((resolve) => setTimeout(resolve));
  // Fields are still watched for a second after a change is told, and the one that the owner goes
  // to meanwhile becomes the one to keep.
  document.querySelector<HTMLElement>("#d")?.focus();
  await rest();
  expect([shown(), document.activeElement?.id]).toEqual(["b c d e f", "d"]);
});

it("keeps the owner in his line, and what he is writing, while others add to the list", async () => {
  vi.spyOn(parent, "postMessage").mockImplementation(() => {});
  openAppDatabase({ workspaceId: "shop", botId: "mats", state: {}, collections: { teas: [{ id: "mint" }, { id: "oolong" }] }, sharedCollections: {} });
  const { daraVorDb } = globalThis as unknown as { daraVorDb: Database };
  const draw = () => {
    document.body.innerHTML = `<ul>${daraVorDb.listRecords("teas").map(({ id }) => String(id)).sort().map((id) => `<li>${id}<input></li>`).join("")}</ul>`;
  };
  draw();
  onTestFinished(daraVorDb.onChange(draw));
  const add = (id: string) => dispatchEvent(new MessageEvent("message", {
    source: parent, data: { type: "DARAVOR_DB_RECORD_UPDATED", workspaceId: "shop", botId: "mats", collectionName: "teas", record: { id } },
  }));
  const line = () => document.activeElement?.closest("li")?.textContent;
  // `assam` sorts first and moves `oolong` from the second line to the third. Going by place would
  // end at `mint`, so the field is found by the text of its line.
  document.querySelectorAll("input")[1]?.focus();
  add("assam");
  expect(line()).toBe("oolong");

  const field = document.activeElement as HTMLInputElement;
  field.value = "12";
  field.dispatchEvent(new Event("input", { bubbles: true }));
  add("chai");
  expect([line(), (document.activeElement as HTMLInputElement).value]).toEqual(["oolong", "12"]);
  field.dispatchEvent(new Event("change", { bubbles: true }));
  await vi.waitFor(() => expect(document.querySelectorAll("li")).toHaveLength(4));
});

it("draws a page that follows no changes anew, but not while a form there is half filled in", async () => {
  const asked = vi.spyOn(parent, "postMessage").mockImplementation(() => {});
  vi.spyOn(document, "hasFocus").mockReturnValue(false);
  openAppDatabase({ workspaceId: "shop", botId: "mats", state: {}, collections: {}, sharedCollections: {} });
  document.body.innerHTML = "<input>";
  const field = document.querySelector("input") as HTMLInputElement;
  // Nothing listens for changes here, so one from outside makes the database ask for a new page,
  // unless a field holds text that no record has, such as this.
  field.value = "Green t";
  asked.mockClear();
  const add = async (name: string) => {
    dispatchEvent(new MessageEvent("message", { source: parent, data: { type: "DARAVOR_DB_RECORD_UPDATED", workspaceId: "shop", botId: "mats", collectionName: "teas", record: { id: name, name } } }));
    await Promise.resolve();
  };
  await add("Mint");
  expect(asked).not.toHaveBeenCalled();
  // The arriving record is kept before the fields are looked at, so this text no longer counts as
  // a draft.
  field.value = "Green tea";
  await add("Green tea");
  expect(asked).toHaveBeenCalledWith([expect.objectContaining({ type: "daravor_app_outdated" })], "*");
});
