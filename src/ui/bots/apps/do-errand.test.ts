// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { buyerStacks } from "#bots/vertical/buyer-stacks.ts";
import { doErrand } from "./do-errand.ts";

it("notes a lot's price as the owner types it", async () => {
  const lot = { name: "note a lot", buyer: "ann", payment: "PENDING" };
  for (const [item, price] of [["Mew", "12,50"], ["Umbreon", "$1,064"], ["Eevee", ""]]) await doErrand({ ...lot, item, price, lot: "" }, () => {});
  expect(buyerStacks.getState()[0]?.items.map(({ hammerPriceUsd }) => hammerPriceUsd)).toEqual([12.5, 1064, 0]);
});
