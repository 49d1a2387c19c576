import { z } from "zod";
import { buyerStacks, isOfBuyer, noteBuyers, removeBuyerStack, type BuyerNews, type BuyerStack } from "#bots/vertical/buyer-stacks.ts";
import { withOwnNames } from "#common/own-names.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { writtenFlag } from "#common/written-flag.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { textIn } from "./changed-bot.ts";
import { number, text } from "./entry-values.ts";
import type { ExtendedTool } from "./extended-tools.ts";
import { asOutsideOutput } from "./outside-output.ts";

/** What sales call it. Anything else doesn't let a parcel go. */
const payments: Readonly<Partial<Record<string, string>>> = {
  CLEARED: "CLEARED", PAID: "CLEARED", COMPLETED: "CLEARED", DECLINED: "DECLINED", FAILED: "DECLINED", REFUSED: "DECLINED", CANCELLED: "DECLINED", CANCELED: "DECLINED",
};
const payment = z.string().trim().min(1).toUpperCase().transform((written) => payments[written] ?? "PENDING").optional().catch(undefined);
const flag = writtenFlag.catch(false);

const lotSchema = z.preprocess(withOwnNames({ itemTitle: ["title", "name", "item"], lotNumber: ["lot", "number"], hammerPriceUsd: ["price", "priceUsd", "amount"] }), z.object({
  itemTitle: z.string().trim().min(1).or(z.number().transform(String)), lotNumber: number, setName: text, collectorNumber: text, hammerPriceUsd: number,
}));
const buyerNames = {
  buyerHandle: ["buyer", "handle", "username", "name"], lots: ["items"], paymentStatus: ["payment", "status"], totalPaidUsd: ["total"],
  shipsTo: ["shippingAddressSummary", "address"], weightOz: ["combinedWeightOz", "weight"], isShipped: ["shipped"],
};
const buyersSchema = z.preprocess(entriesIn, z.array(z.preprocess(withOwnNames(buyerNames), z.object({
  buyerHandle: z.string().trim().min(1), platform: text, lots: z.preprocess(entriesIn, z.array(lotSchema)), paymentStatus: payment, totalPaidUsd: number, shipsTo: text, weightOz: number, isShipped: flag,
}))).min(1));

export const updateBuyerStacks: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const buyers = buyersIn(action);
  if (!buyers) return { outcome: "failed", text: '⚠️ Nothing was noted. "buyers" is a list: each needs a "buyerHandle", and each of its "lots" an "itemTitle".' };
  const unclear = buyers.filter(({ platform }) => !platform);
  const namesakes = unclear.map((buyer) => buyerStacks.getState().filter((stack) => isOfBuyer(stack, buyer))).find(({ length }) => length > 1);
  if (namesakes) {
    const each = asOutsideOutput(namesakes.map((stack) => `• ${stack.platform}: ${lineOf(stack)}`).join("\n"), "the buyers of the sale", task);
    return { outcome: "failed", text: `⚠️ Nothing was noted. Several buyers have this name: say in "platform" who is meant.\n${each}` };
  }
  signal.throwIfAborted();
  const noted = noteBuyers(buyers.filter(({ isShipped }) => !isShipped).map(({ buyerHandle, platform, lots, paymentStatus, totalPaidUsd, shipsTo, weightOz }) => ({
    buyerHandle, platform, items: lots, paymentStatus, totalPaidUsd, shippingAddressSummary: shipsTo, combinedWeightOz: weightOz,
  })));
  const shipped = buyers.filter(({ isShipped }) => isShipped).map((buyer) => noteShipped(buyer));
  const lines = [...noted.map(lineOf), ...shipped].map((line) => `• ${line}`);
  logActivity(action.tool, `Noted ${buyers.length} buyer(s) of a live sale`);
  // Buyers choose their names, and an earlier chat may have read them.
  return { outcome: "done", text: asOutsideOutput(lines.join("\n"), "the buyers of the sale", task) };
};

function noteShipped(buyer: BuyerNews): string {
  const stacks = buyerStacks.getState().filter((stack) => isOfBuyer(stack, buyer));
  const [unpaid] = stacks.filter(({ paymentStatus }) => paymentStatus !== "CLEARED");
  if (unpaid) return `Still on the list, as it isn't paid: ${lineOf(unpaid)}`;
  for (const { packingSlipBarcode } of stacks) removeBuyerStack(packingSlipBarcode);
  return `${buyer.buyerHandle}: ${stacks.length > 0 ? "shipped, and off the list" : "not on the list"}`;
}

/** What is noted of the buyers that a step names. */
export function findTouchedStacks(action: AgentAction): string[] {
  const buyers = buyersIn(action);
  return buyerStacks.getState().filter((stack) => buyers?.some((buyer) => isOfBuyer(stack, buyer))).map((stack) => `${lineOf(stack)}: ${stack.items.map(({ itemTitle }) => itemTitle).join(", ")}`);
}

function buyersIn(action: AgentAction) {
  const { data: buyers } = buyersSchema.safeParse(action["buyers"]);
  const usualPlatform = textIn(action, "platform");
  return buyers?.map((buyer) => ({ ...buyer, platform: buyer.platform ?? usualPlatform }));
}

function lineOf({ buyerHandle, items, totalPaidUsd, paymentStatus, packingSlipBarcode }: BuyerStack): string {
  const next = paymentStatus === "CLEARED" ? "ready to pack" : "not to be shipped yet";
  return `${buyerHandle}: ${items.length} lot(s), $${totalPaidUsd.toFixed(2)}, payment ${paymentStatus}: ${next} (${packingSlipBarcode})`;
}
