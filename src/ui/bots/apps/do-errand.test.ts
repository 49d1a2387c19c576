// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { buyerStacks } from "#bots/vertical/buyer-stacks.ts";
import { toasts } from "../../kit/overlays/show-toast.ts";
import { doErrand } from "./do-errand.ts";

// Ann's stack is read as the first in the store, which holds as long as this test runs before
// those that note other buyers. All the tests in here share that one store.
it("notes a lot's price as the owner types it", async () => {
  const lot = { name: "note a lot", buyer: "ann", payment: "PENDING" };
  // Each errand is awaited before the next, so the items stand in the order of this list.
  for (const [item, price] of [["Mew", "12,50"], ["Umbreon", "$1,064"], ["Eevee", ""], ["Pichu", "1.250,50 € plus shipping"]]) await doErrand({ ...lot, item, price, lot: "" }, () => {});
  expect(buyerStacks.getState()[0]?.items.map(({ hammerPriceUsd }) => hammerPriceUsd)).toEqual([12.5, 1064, 0, 1250.5]);
});

it("counts each lot that the owner adds, also two of the same", async () => {
  // Two of the three lots are alike in every field, so merging equal ones would show up as two
  // items and 12.
  for (const price of ["5", "5", "7"]) await doErrand({ name: "note a lot", buyer: "cleo", payment: "PENDING", item: "Booster pack", price, lot: "" }, () => {});
  expect(buyerStacks.getState().find(({ buyerHandle }) => buyerHandle === "cleo")).toMatchObject({ totalPaidUsd: 17, items: [{}, {}, {}] });
});

it("takes back that a buyer has paid, and leaves him what he has won meanwhile", async () => {
  const lot = { name: "note a lot", buyer: "bob", payment: "PENDING", price: "5", lot: "" };
  const bob = () => buyerStacks.getState().find(({ buyerHandle }) => buyerHandle === "bob");
  await doErrand({ ...lot, item: "Mew" }, () => {});
  // The slip is read only now, as bob's stack exists only once a lot is noted.
  await doErrand({ name: "change a buyer", slip: bob()?.packingSlipBarcode ?? "", change: "CLEARED" }, () => {});
  expect(bob()?.paymentStatus).toBe("CLEARED");
  await doErrand({ ...lot, item: "Eevee" }, () => {});
  // `doErrand` shows no toast for a lot, so the last one is still that of the payment.
  toasts.getState().at(-1)?.undo?.();
  // Mew and Eevee at 5 each make 10: the undo takes back the payment, and the lot noted after it
  // stays.
  expect(bob()).toMatchObject({ paymentStatus: "PENDING", items: [{ itemTitle: "Mew", paymentStatus: "PENDING" }, { itemTitle: "Eevee" }], totalPaidUsd: 10 });
});
