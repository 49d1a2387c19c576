// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { typedAmount } from "#common/text/typed-number.ts";
import { botRecordSchema } from "../../manager/bot-records.ts";
import { freightCalculator } from "../templates/freight-calculator.ts";
import { genericApp } from "../templates/generic-app.ts";
import { packingTable } from "../templates/packing-table.ts";
import { openAppDatabase } from "./app-database.ts";
import { givePageFunctions } from "./page-functions.ts";

it("keeps the owner's notes and numbers, whatever the bot changes in its data meanwhile", async () => {
  const asked = vi.spyOn(parent, "postMessage").mockImplementation(() => {});
  const place = { workspaceId: "shop", botId: "tea" };
  // The state stands behind `localStorage` here: these two fields open with what is stored, the
  // others with what the template gives them. So 745 miles are the stored 680 and 65 of the
  // template's own.
  openAppDatabase({ ...place, state: { localStorage: { quickNotesPad: "Call Ana", loadedMiles: "680 mi" } }, collections: {}, sharedCollections: {} });
  Object.assign(globalThis, { typedAmount });
  givePageFunctions();
  document.body.innerHTML = genericApp(botRecordSchema.parse({ id: "tea", name: "Tea" })) + freightCalculator();
  // The page fills its fields on this event, so the markup has to stand before it.
  dispatchEvent(new Event("DOMContentLoaded"));
  const pad = document.querySelector("textarea") as HTMLTextAreaElement;
  expect([pad.value, (document.getElementById("loadedMiles") as HTMLInputElement).value]).toEqual(["Call Ana", "680 mi"]);
  expect(document.getElementById("freightResult")?.textContent).toBe(
    "Total Miles: 745 mi • Est. Fuel Cost: $337.44 • Factoring (2.5%): $61.25 → TRUE NET PROFIT: $2,051.31 ($2.75 / All-Miles)",
  );

  const gallon = document.getElementById("milesPerGallon") as HTMLInputElement;
  // The comma is read as a decimal point: 745 miles at 10 to the gallon take 74.5 gallons, at 3.85
  // each about 286.83. The sign before the rate then stands before each sum.
  gallon.value = "10,0";
  (document.getElementById("freightRate") as HTMLInputElement).value = "£2,450";
  (globalThis as unknown as { calcFreight: () => void }).calcFreight();
  expect(document.getElementById("freightResult")?.textContent).toContain("Est. Fuel Cost: £286.83 • Factoring (2.5%): £61.25");

  // Set without an `input` event, so it isn't stored: the request at the end still holds "680 mi".
  (document.getElementById("loadedMiles") as HTMLInputElement).value = "680 + 20";
  (globalThis as unknown as { calcFreight: () => void }).calcFreight();
  expect(document.getElementById("freightResult")?.textContent).toBe("Enter one number in each field.");

  pad.value = "Call Ana at 5";
  pad.dispatchEvent(new Event("input"));
  // A change elsewhere in the data has the fields filled from the store again. The pad keeps its
  // new note because the `input` event has stored it before.
  const change = { type: "DARAVOR_DB_RECORD_UPDATED", ...place, collectionName: "prices", record: { id: "oolong" } };
  dispatchEvent(new MessageEvent("message", { source: parent, data: change }));
  await Promise.resolve();
  expect(pad.value).toBe("Call Ana at 5");
  expect(asked.mock.calls).toEqual([[[{ ...place, type: "DARAVOR_DB_SET_STATE", patch: { localStorage: { quickNotesPad: "Call Ana at 5", loadedMiles: "680 mi" } } }], "*"]]);
});

it("notes a won lot once its price is one number", () => {
  const asked = vi.spyOn(parent, "postMessage").mockReset().mockImplementation(() => {});
  document.body.innerHTML = packingTable();
  const write = (id: string, text: string) => Object.assign(document.getElementById(id) as HTMLInputElement, { value: text });
  // Still on the global object from the test above, which has to run first.
  const { noteSaleLot } = globalThis as unknown as { noteSaleLot: () => void };
  write("saleBuyer", "ann");
  // The first price isn't one number, so nothing is sent. The second is, and goes out just as it
  // was typed, with its sign and dash.
  for (const price of ["40 + 5", "€45,-"]) {
    write("saleItem", "Umbreon");
    write("salePrice", price);
    noteSaleLot();
  }
  expect(asked.mock.calls.map(([request]) => request as unknown)).toEqual([{ type: "daravor_errand", errand: expect.objectContaining({ item: "Umbreon", price: "€45,-" }) }]);
});
