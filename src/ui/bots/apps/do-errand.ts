/*
 * Carries out one of seven fixed errands that an app's page can ask for by message. What comes in
 * is checked against a schema first, and what doesn't fit is dropped in silence. The matching
 * branch then calls the bot's services; the vehicle and the playmat go back to the page through
 * `answer`, while other outcomes reach the owner as toasts. Changes to buyers and trade-ins work
 * on shared stores, and their toasts carry an undo that fits into whatever the store holds by
 * then.
 */
import { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { typedAmount } from "#common/text/typed-number.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { downloadAddress } from "../../kit/download-text.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/**
 * Text over 200 characters isn't cut: the check fails, and with it the whole errand.
 */
const text = z.string().max(200).optional();
const name = z.string().min(1).max(200);
/** 0 where nothing is written. */
const amount = z.string().transform(typedAmount).pipe(z.number().min(0)).catch(0);
/**
 * `name` picks the shape, so each branch of `doErrand` sees just the fields of its own errand. Zod
 * strips keys that aren't listed, so a cue is passed on with these fields and no others.
 */
const errandSchema = z.discriminatedUnion("name", [
  z.object({ name: z.literal("open the overlay") }),
  z.object({
    name: z.literal("show on the stream"),
    cue: z.object({ type: z.enum(["tier", "card_pull"]), tier: z.number().optional(), buyer: text, amount: z.number().optional(), name: text, price: text }),
  }),
  z.object({ name: z.literal("decode a vin"), vin: z.string().max(500) }),
  z.object({ name: z.literal("note a lot"), buyer: name, item: name, lot: amount, price: amount, payment: z.enum(["CLEARED", "DECLINED", "PENDING"]) }),
  z.object({ name: z.literal("change a buyer"), slip: name, change: z.enum(["CLEARED", "SHIPPED", "REMOVED"]) }),
  z.object({ name: z.literal("remove a trade-in"), orderId: name }),
  z.object({ name: z.literal("draw a playmat"), idea: z.string().min(1).max(500) }),
]);

/** Does what a button of an app needs and the closed page can't: the stream's overlay, and the vehicle register. */
export async function doErrand(given: unknown, answer: (message: object) => void): Promise<void> {
  // `safeParse` doesn't throw. When the check fails, `data` is undefined, none of the comparisons
  // below holds, and the function ends without an answer.
  const { data: errand } = errandSchema.safeParse(given);
  if (errand?.name === "open the overlay") {
    const { summary } = await botManager.openObsLiveOverlay();
    showToast(summary.replaceAll("`", ""));
  } else if (errand?.name === "show on the stream") {
    // The broadcast goes out before `showOnStream` is loaded and awaited, so a problem there
    // doesn't hold it back.
    sendBroadcast("daravor_obs_overlay", errand.cue);
    const { showOnStream } = await import("#bots/vertical/obs-connection.ts");
    const problem = await showOnStream(errand.cue);
    if (problem) showToast(problem, { tone: "failed" });
  } else if (errand?.name === "decode a vin") {
    const { decodeVinViaNhtsaApi } = await import("#bots/vertical/vin-decoder.ts");
    const { rawSummary } = await decodeVinViaNhtsaApi(errand.vin);
    answer({ type: "daravor_vehicle", summary: rawSummary });
  } else if (errand?.name === "note a lot") {
    const { noteBuyers } = await import("#bots/vertical/buyer-stacks.ts");
    // Two lots that look the same are still two sales, and `isOneMore` goes with each: "Booster
    // pack" at 5, 5 and 7 is to give three items and 17 in total.
    noteBuyers([{
      buyerHandle: errand.buyer, paymentStatus: errand.payment, items: [{ itemTitle: errand.item, lotNumber: errand.lot, hammerPriceUsd: errand.price, isOneMore: true }],
    }]);
  } else if (errand?.name === "change a buyer") await changeBuyer(errand.slip, errand.change);
  else if (errand?.name === "remove a trade-in") await removeTradeIn(errand.orderId);
  else if (errand?.name === "draw a playmat") answer({ type: "daravor_artwork", ...(await drawPlaymat(errand.idea)) });
}

/**
 * A failure to load, draw or download becomes a note instead of a rejection. The page gets its
 * `daravor_artwork` message either way, then without a `picture`.
 */
async function drawPlaymat(idea: string): Promise<{ picture?: string; note: string }> {
  try {
    const { drawPicture } = await import("#models/clients/draw-picture.ts");
    // 25 by 14 is about 1.79 to 1, and the "16:9" asked for below about 1.78, so the picture fits
    // the mat almost exactly.
    const prompt = `${idea}. The artwork of a playmat for card games, 25 × 14 inches: it fills the whole picture, with what matters in the middle, calm sides, no text and no frame.`;
    const picture = await drawPicture(prompt, loadSettings(), "16:9");
    downloadAddress("playmat-artwork.png", picture);
    return { picture, note: "The artwork is in your downloads, too." };
  } catch (error) {
    return { note: `Nothing was drawn: ${reasonOf(error)}` };
  }
}

/** The seller is paid, or has never sent it. */
async function removeTradeIn(orderId: string): Promise<void> {
  const { buyOrders } = await import("#bots/vertical/trade-in-orders.ts");
  const order = buyOrders.getState().find((known) => known.orderId === orderId);
  // A second click on the same order finds nothing, and ends without another toast.
  if (!order) return;
  // It filters the list it is given, not one remembered from before. The undo therefore keeps
  // orders that came in meanwhile, can't list this one twice, and puts it at the end.
  const others = (orders: readonly (typeof order)[]) => orders.filter((known) => known.orderId !== orderId);
  buyOrders.update(others);
  showToast(`${orderId} of ${order.sellerName} is off the list.`, { undo: () => buyOrders.update((orders) => [...others(orders), order]) });
}

async function changeBuyer(slip: string, change: "CLEARED" | "SHIPPED" | "REMOVED"): Promise<void> {
  const { buyerStacks, noteBuyers, putBackBuyerStack, removeBuyerStack } = await import("#bots/vertical/buyer-stacks.ts");
  // This is the buyer as he was before the change, and the undo hands exactly this record to
  // `putBackBuyerStack`.
  const buyer = buyerStacks.getState().find(({ packingSlipBarcode }) => packingSlipBarcode === slip);
  if (!buyer) return;
  // Only a payment leaves the buyer on the list. "SHIPPED" and "REMOVED" both take his stack away,
  // and differ just in what the toast says.
  if (change === "CLEARED") noteBuyers([{ buyerHandle: buyer.buyerHandle, platform: buyer.platform, paymentStatus: change }]);
  else removeBuyerStack(slip);
  const name = buyer.buyerHandle;
  const news = { CLEARED: `${name} has paid, and can be packed.`, SHIPPED: `The parcel for ${name} is on its way, and off the list.`, REMOVED: `${name} is off the list.` };
  showToast(news[change], { undo: () => putBackBuyerStack(buyer) });
}
