// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, test, vi } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { buyerStacks, noteBuyers, type BuyerNews } from "./buyer-stacks.ts";
import { computeRegionalMultiplier, evaluateVisualRiskFactors, stageJobsiteQuote } from "./jobsite-quote.ts";
import { evaluateStreamVoiceOrGestureTrigger } from "./stream-cues.ts";
import { toolsOfTrade } from "./tools-of-trades.ts";
import { auditTradeInOrderByBarcode, buyOrders, createTcgTradeInBuyOrder } from "./trade-in-orders.ts";
import { decodeVinViaNhtsaApi } from "./vin-decoder.ts";

describe("a collection that is bought", () => {
  beforeEach(() => void buyOrders.update(() => []));

  it("is offered by market price and condition, and again after a look into the parcel", async () => {
    const { order, barcodeSlipHtml } = await createTcgTradeInBuyOrder({
      cards: [{ cardName: "Charizard", marketUnitUsd: 94 }, { cardName: "Pikachu", marketUnitUsd: 78.5, quantity: 0 }], sellerName: "<b>Ana</b>",
    });
    expect(order.items.map(({ cashOfferUnitUsd, creditOfferUnitUsd, quantity }) => [cashOfferUnitUsd, creditOfferUnitUsd, quantity])).toEqual([[51.7, 65.8, 1], [43.18, 54.95, 1]]);
    expect(barcodeSlipHtml).toContain("&lt;b&gt;Ana");
    const audit = auditTradeInOrderByBarcode({ orderId: ` *${order.orderId.toLowerCase().replaceAll("-", " ")}* `, downgrades: [{ cardName: "charizard", verifiedCondition: "LP" }] });
    expect(audit.order?.items[0]).toMatchObject({ adjustedUnitUsd: 79.9, cashOfferUnitUsd: 43.95 });
    expect(audit.summary).toContain("(-$7.75)");
    expect(buyOrders.getState()[0]?.status).toBe("ready_for_payout");

    const alike = await createTcgTradeInBuyOrder({ cards: ["Charizard ex", "Charizard"].map((cardName) => ({ cardName, marketUnitUsd: 94 })) });
    const { order: checked } = auditTradeInOrderByBarcode({ orderId: alike.order.orderId, downgrades: [{ cardName: "Charizard", verifiedCondition: "DMG" }] });
    expect(checked?.items.map(({ verifiedCondition }) => verifiedCondition)).toEqual(["NM", "DMG"]);
  });

  it("takes off only for the copies that are meant, however often that is told", async () => {
    const { order } = await createTcgTradeInBuyOrder({ cards: ["Base Set", "Jungle"].map((setName) => ({ cardName: "Pikachu", setName, quantity: 4, marketUnitUsd: 10 })), cashPercentage: 0.5 });
    const ofJungle = { cardName: "Pikachu", setName: "jungle" };
    const downgrades = [{ ...ofJungle, verifiedCondition: "MISSING", quantity: 1 }, { ...ofJungle, verifiedCondition: "HP", quantity: 2 }];
    for (const orderId of [order.orderId, `*${order.orderId}*`]) {
      const { order: checked } = auditTradeInOrderByBarcode({ orderId, downgrades });
      expect(checked?.items.map(({ setName, verifiedCondition, quantity }) => `${quantity} ${setName} ${verifiedCondition}`).sort()).toEqual(["1 Jungle MISSING", "1 Jungle NM", "2 Jungle HP", "4 Base Set NM"]);
      expect(checked?.verifiedCashTotalUsd).toBe(30);
    }
  });

  it.each([
    ["Opt", "magic", false, {
      "scryfall Opt": { name: "Opt", set_name: "Ixalan", prices: { usd: "0.20" } }, 'scryfall !"Opt" unique:prints': { data: [{ set_name: "Limited Edition Alpha", prices: { usd: "90" } }] },
    }, 90, "Limited Edition Alpha", "Alpha"],
    ["Opt", "magic", true, { "scryfall Opt": { set_name: "Ixalan", prices: { usd: "0.20", usd_foil: "1.50" } } }, 1.5, "Ixalan"],
    ["Opt", "magic", false, { "scryfall Opt": { set_name: "Ixalan", prices: { usd: null, usd_foil: "1.50" } } }, 1.5, "Ixalan"],
    ["Pikachu", undefined, false, { "pokemon_tcg Pikachu": { data: [{ set: { name: "Jungle" }, tcgplayer: { prices: { holofoil: { market: 9 }, normal: { market: 4 } } } }] } }, 4, "Jungle"],
  ])("costs what its market says: %s, %s, foil: %s", async (cardName, game, foil, answers: Readonly<Record<string, unknown>>, marketUnitUsd, setName, wantedSet = undefined) => {
    setShellBridge({
      vaultExecuteSchemaApi: async ({ providerId, payload }) => {
        const data = answers[`${providerId} ${String(payload["query"])}`];
        return { ok: data !== undefined, summary: "", data };
      },
    } as Partial<ShellBridge> as ShellBridge);
    const { order } = await createTcgTradeInBuyOrder({ cards: [{ cardName, game, foil, setName: wantedSet }] });
    expect(order.items[0]).toMatchObject({ marketUnitUsd, setName });
    setShellBridge(null);
  });

  it("is offered anew in the place of the former offer, until it is sent", async () => {
    const offer = (sellerName: string, cashPercentage: number, trackingNumber: string, now: number) =>
      createTcgTradeInBuyOrder({ cards: [{ cardName: "Mox", marketUnitUsd: 100 }], sellerName, cashPercentage, trackingNumber, payoutHandle: cashPercentage > 0.5 ? sellerName : "" }, now);
    for (const [seller, share, parcel, now] of [["Tom", 0.6, "", 1], ["Ann", 0.6, "", 2], ["tom", 0.5, "94001", 3], ["Tom", 0.4, "", 4]] as const) await offer(seller, share, parcel, now);
    expect(buyOrders.getState().map(({ payoutHandle, quotedCashTotalUsd }) => `${payoutHandle} ${quotedCashTotalUsd}`)).toEqual(["$CustomerCashTag 40", "Tom 50", "Ann 60"]);
  });

  it("says which prices only stand in, and takes 0 for 0", async () => {
    const { order, summary } = await createTcgTradeInBuyOrder({ cards: [{ cardName: "Nobody's card" }], cashPercentage: 0 });
    expect(order).toMatchObject({ quotedCashTotalUsd: 0, quotedCreditTotalUsd: 7 });
    expect(summary).toContain("No price is known for Nobody's card");
    expect(auditTradeInOrderByBarcode({ orderId: "BUY-1" })).toEqual({ summary: '❌ Buy Order "BUY-1" not found in local trade-in ledger.' });
  });
});

it("packs a buyer's lots together, and only once all of them are paid", () => {
  const umbreon = { itemTitle: "Umbreon", lotNumber: 12, hammerPriceUsd: 40 };
  const espeon = { itemTitle: "Espeon", lotNumber: 13, hammerPriceUsd: 24.5 };
  const ann = (...news: Omit<BuyerNews, "buyerHandle">[]) => {
    const [stack] = noteBuyers(news.map((one, index) => ({ ...one, buyerHandle: index % 2 ? "@Ann" : "ann" })));
    return [stack?.paymentStatus, stack?.items.length, stack?.totalPaidUsd];
  };
  expect(ann({ items: [espeon], paymentStatus: "DECLINED" }, { items: [umbreon], paymentStatus: "CLEARED" })).toEqual(["DECLINED", 2, 64.5]);
  expect(ann({ items: [umbreon] }, { items: [espeon], paymentStatus: "CLEARED" })).toEqual(["CLEARED", 2, 64.5]);
  expect(ann({ items: [{ itemTitle: "Pack" }, { itemTitle: "Pack" }], totalPaidUsd: 80 })).toEqual(["PENDING", 4, 80]);
  expect(ann({ paymentStatus: "CLEARED" })).toEqual(["CLEARED", 4, 80]);
  const ofNextSale = { itemTitle: "Mewtwo", lotNumber: 12, hammerPriceUsd: 20 };
  for (let times = 0; times < 2; times++) expect(ann({ items: [ofNextSale], paymentStatus: "CLEARED" })).toEqual(["CLEARED", 5, 100]);
  expect(buyerStacks.getState()).toHaveLength(1);
});

test.each([
  ["lets rip this", undefined, "Overhead Pack-Rip Cam (Macro 4K)"],
  ["back to the main cam", "thumbs_up", "Main Host Face Cam"],
  [undefined, "Open palm", "BRB Privacy Screen"],
  ["good evening", undefined, undefined],
])("the host says %j and shows %j", (voiceTranscript, gesture, scene) => {
  expect(evaluateStreamVoiceOrGestureTrigger({ voiceTranscript, gesture }).obsScene).toBe(scene);
});

test.each([
  ["a fence and a fallen trunk", 1.28],
  ["wireless camera on the garage", 1.4],
  ["wire, roof, narrow, steep, debris", 1.75],
  ["", 1],
  ["Take it down without damaging the fence", 1.18],
  ["Trim the branches away from the house and the power lines", 1.4],
  ["Keep it clear of the utility wires, no branch may touch the roof", 1.4],
  ["No power lines or fences nearby, the ground isn't steep", 1, ["Power lines", "fences", "steep ground"]],
  ["No truck access, but no power lines. A shed stands below", 1.33, ["power lines"]],
  ["No wires near the house", 1.18, ["wires"]],
])("the site %j costs %d times as much", (description, multiplier, absent: string[] = []) => {
  expect(evaluateVisualRiskFactors(description, JSON.stringify(absent)).combinedMultiplier).toBe(multiplier);
});

test.each([[" 94110", undefined, 1.25], ["Austin", undefined, 1.25], ["78701", undefined, 1.1], ["Erfurt", undefined, 1], ["94110", 2.5, 2.5], ["94110", 2.51, 1.25]])(
  "work in %j costs, with the owner's own %j, %d times the average", (place, own, multiplier) => {
    expect(computeRegionalMultiplier(place, own).multiplier).toBe(multiplier);
  },
);

test.each([
  ["1024 Elm St, Omaha, NE 68102", 100], ["90 Oak Ave, Tulsa", 100], ["10245 Elm St, Oakland, CA 94607-1234", 125], ["1200 Brickell Ave, Miami, FL 33131", 125], ["12 Main St, Denver", 125], ["94110 San Francisco", 125],
])("takes no house number for a ZIP code: %j", (zipOrCity, totalUsd) => {
  expect(stageJobsiteQuote({ description: "", basePriceUsd: 100, zipOrCity }).totalUsd).toBe(totalUsd);
});

test("any bot of an owner who sends crews to customers has the tool for a quote", async () => {
  await updateSettings((settings) => ({ ...settings, fieldServiceConfig: { enabled: true } }));
  expect(["Make a quotation for the job in this photo", "Order mulch"].map((request) => toolsOfTrade("tea", request))).toEqual([["analyze_jobsite_photo_and_stage_quote"], []]);
});

test.each([
  ["ab-123c", null, undefined, "Please provide a valid 17-character Vehicle Identification Number (VIN)."],
  ["VIN no. 1ft7w2bt5nec00001-xyz", { Results: [{ ModelYear: "2022", Make: "FORD", Model: "F-250", Series: "XL", DisplacementL: "6.7", DriveType: null }] }, "1FT7W2BT5NEC00001", "2022 FORD F-250 XL (6.7L) — Body: Standard"],
  ["1FT7W2BT5NEC00001", { Results: [{ ErrorCode: "1,11", Make: "", ModelYear: "" }] }, "1FT7W2BT5NEC00001", "1FT7W2BT5NEC00001: the vehicle register knows no vehicle with this number. Compare it with the one on the vehicle."],
  ["1FT7W2BT5NEC00001", null, "1FT7W2BT5NEC00001", "1FT7W2BT5NEC00001: the vehicle register can't be reached now, so nothing is known of this vehicle."],
])("the vehicle %j, with %j from the register", async (vin, answer, asked, summary) => {
  const register = vi.spyOn(globalThis, "fetch").mockImplementation(async () => (answer ? Response.json(answer) : new Response("", { status: 503 })));
  expect((await decodeVinViaNhtsaApi(vin)).rawSummary).toBe(summary);
  expect(register.mock.calls.map(([address]) => /Extended\/(\w+)\?format=json$/.exec(String(address))?.[1])).toEqual(asked ? [asked] : []);
  register.mockRestore();
});

test.each([
  ["My van is 1FTBW2CM5HKA12345, what does a pump cost?", ["decode_vin_and_compare_parts"]],
  ["The parcel is 12345678901234567", []],
  ["Ok, time to open a pack!", ["trigger_obs_stream_action"]],
])("any bot has the tools for %j", (request, tools) => {
  expect(toolsOfTrade("tea", request)).toEqual(tools);
});
