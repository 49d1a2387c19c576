import { z } from "zod";

const money = z.number();

export const tradeInLineSchema = z.object({
  id: z.string(),
  cardName: z.string(),
  setName: z.string(),
  collectorNumber: z.string().optional(),
  foil: z.boolean(),
  quantity: z.number(),
  /** "NM", "LP" and so on. */
  declaredCondition: z.string(),
  verifiedCondition: z.string(),
  marketUnitUsd: money,
  adjustedUnitUsd: money,
  cashOfferUnitUsd: money,
  creditOfferUnitUsd: money,
  downgradeNote: z.string().optional(),
});
export type TradeInLineItem = z.infer<typeof tradeInLineSchema>;

export const tradeInOrderSchema = z.object({
  /** "BUY-<year>-<four digits>" */
  orderId: z.string(),
  sellerName: z.string(),
  sellerPhoneOrHandle: z.string(),
  payoutMethod: z.string(),
  payoutHandle: z.string(),
  /** Of the adjusted price, as a share of 1. */
  cashPercentage: z.number(),
  creditPercentage: z.number(),
  trackingNumber: z.string().optional(),
  carrier: z.string().optional(),
  status: z.enum(["awaiting_shipment", "in_transit", "received_auditing", "ready_for_payout"]),
  items: z.array(tradeInLineSchema),
  quotedCashTotalUsd: money,
  quotedCreditTotalUsd: money,
  verifiedCashTotalUsd: money,
  verifiedCreditTotalUsd: money,
  createdAt: z.number(),
  updatedAt: z.number(),
});
/** A collection that the owner's shop buys by mail. */
export type TradeInBuyOrder = z.infer<typeof tradeInOrderSchema>;

/** What a card in this condition is worth, as a share of the market price. A missing one was promised and not in the parcel. */
export const conditionMultipliers: Readonly<Partial<Record<string, number>>> = { NM: 1, LP: 0.85, MP: 0.7, HP: 0.5, DMG: 0.3, MISSING: 0 };

/** "Base Set" is "Base" elsewhere, and "Alpha" is "Limited Edition Alpha". */
export function isSameSet(one: string, other: string): boolean {
  const plain = (name: string) => name.toLowerCase().replace(/\b(?:set|limited|edition)\b/g, "").replace(/[^\p{L}\p{N}]/gu, "");
  return plain(one) === plain(other);
}

/** Half a cent counts as a whole one, also where the computer's number lies a trace below it. */
export function toCents(amount: number): number {
  return Math.round((amount + Math.sign(amount) * 1e-9) * 100) / 100;
}

type Prices = Pick<TradeInLineItem, "adjustedUnitUsd" | "cashOfferUnitUsd" | "creditOfferUnitUsd">;

export function pricesOf(marketUnitUsd: number, condition: string, order: Pick<TradeInBuyOrder, "cashPercentage" | "creditPercentage">): Prices {
  const adjustedUnitUsd = toCents(marketUnitUsd * (conditionMultipliers[condition] ?? 1));
  return {
    adjustedUnitUsd,
    cashOfferUnitUsd: toCents(adjustedUnitUsd * order.cashPercentage),
    creditOfferUnitUsd: toCents(adjustedUnitUsd * order.creditPercentage),
  };
}

export function totalsOf(items: readonly TradeInLineItem[]): { cash: number; credit: number } {
  const sum = (offer: (item: TradeInLineItem) => number) => toCents(items.reduce((total, item) => total + offer(item) * item.quantity, 0));
  return { cash: sum((item) => item.cashOfferUnitUsd), credit: sum((item) => item.creditOfferUnitUsd) };
}
