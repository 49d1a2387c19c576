import { storedList } from "#platform/storage/stored-list.ts";
import { buildPrintableBarcodePackingSlipHtml } from "./receiving-slip.ts";
import { pricesOf, toCents, totalsOf, tradeInOrderSchema, type TradeInBuyOrder, type TradeInLineItem } from "./trade-in-order.ts";

/** The newest first. */
export const buyOrders = storedList<TradeInBuyOrder>({
  key: "daravor_tcg_buy_orders_v1",
  schema: tradeInOrderSchema,
  idOf: ({ orderId }) => orderId,
  compare: (one, other) => other.createdAt - one.createdAt,
});

interface OfferedCard {
  cardName: string;
  game?: string | undefined;
  setName?: string | undefined;
  foil?: boolean | undefined;
  quantity?: number | undefined;
  declaredCondition?: string | undefined;
  marketUnitUsd?: number | undefined;
}

export interface TradeInOffer extends Partial<Pick<TradeInBuyOrder, "cashPercentage" | "creditPercentage" | "sellerName" | "sellerPhoneOrHandle" | "payoutMethod" | "payoutHandle" | "trackingNumber">> {
  cards: readonly OfferedCard[];
}

/** For a card whose price nobody knows. */
const standInPriceUsd = 10;
const usd = (amount: number) => amount.toFixed(2);

/** What the shop offers for a collection. No money moves. */
export async function createTcgTradeInBuyOrder(offer: TradeInOffer, now = Date.now()): Promise<{ order: TradeInBuyOrder; barcodeSlipHtml: string; summary: string }> {
  const shares = { cashPercentage: offer.cashPercentage ?? 0.55, creditPercentage: offer.creditPercentage ?? 0.7 };
  const { findCardPrice } = await import("./card-prices.ts");
  const cards = await Promise.all(offer.cards.map(async (card) => (Number(card.marketUnitUsd) > 0 ? card : { ...card, ...(await findCardPrice(card)) })));
  const items = cards.map((card, index) => quote(card, `line_${now}_${index}`, shares));
  const { cash, credit } = totalsOf(items);
  const trackingNumber = offer.trackingNumber?.trim();
  const order: TradeInBuyOrder = {
    orderId: newOrderId(now),
    sellerName: offer.sellerName || "Customer Trade-In",
    sellerPhoneOrHandle: offer.sellerPhoneOrHandle || "SMS Seller",
    payoutMethod: offer.payoutMethod || "cash_app",
    payoutHandle: offer.payoutHandle || "$CustomerCashTag",
    ...shares,
    ...(trackingNumber ? { trackingNumber, carrier: "USPS" } : {}),
    status: trackingNumber ? "in_transit" : "awaiting_shipment",
    items,
    quotedCashTotalUsd: cash, quotedCreditTotalUsd: credit, verifiedCashTotalUsd: cash, verifiedCreditTotalUsd: credit,
    createdAt: now, updatedAt: now,
  };
  buyOrders.update((orders) => [order, ...orders]);
  const unknown = items.filter(({ downgradeNote }) => downgradeNote).map(({ cardName }) => cardName);
  return {
    order,
    barcodeSlipHtml: buildPrintableBarcodePackingSlipHtml(order),
    summary: [
      `=== 🏷️ TCG TRADE-IN BUY ORDER CREATED: ${order.orderId} ===`,
      `• Seller: ${order.sellerName} (${order.sellerPhoneOrHandle}) | Payout: ${order.payoutMethod.toUpperCase()} (${order.payoutHandle})`,
      `• Quoted Cash Offer (${Math.round(shares.cashPercentage * 100)}%): $${usd(cash)} | Store Credit (${Math.round(shares.creditPercentage * 100)}%): $${usd(credit)}`,
      `• Tracking: ${trackingNumber || "Pending seller USPS/UPS tracking attachment"}`,
      `• Printable Code-128 Barcode Receiving Slip generated for #${order.orderId}.`,
      ...(unknown.length > 0 ? [`• No price is known for ${unknown.join(", ")}: $${usd(standInPriceUsd)} stands in for it. Look the price up and quote anew.`] : []),
    ].join("\n"),
  };
}

function quote(card: OfferedCard, id: string, shares: Pick<TradeInBuyOrder, "cashPercentage" | "creditPercentage">): TradeInLineItem {
  const isKnown = Number(card.marketUnitUsd) > 0;
  const marketUnitUsd = isKnown ? Number(card.marketUnitUsd) : standInPriceUsd;
  const condition = card.declaredCondition || "NM";
  return {
    id,
    cardName: card.cardName,
    setName: card.setName || "Standard Set",
    foil: card.foil ?? false,
    quantity: Math.max(1, Number(card.quantity) || 1),
    declaredCondition: condition, verifiedCondition: condition,
    marketUnitUsd,
    ...pricesOf(marketUnitUsd, condition, shares),
    ...(!isKnown && { downgradeNote: "No price was found: this one stands in for it." }),
  };
}

/** Another seller's order must not come up at the receiving desk. */
function newOrderId(now: number): string {
  const taken = new Set(buyOrders.getState().map(({ orderId }) => orderId));
  const draw = () => `BUY-${new Date(now).getFullYear()}-${1000 + Math.floor(Math.random() * 9000)}`;
  let orderId = draw();
  for (let tries = 0; taken.has(orderId) && tries < 20_000; tries += 1) orderId = draw();
  return orderId;
}

interface Downgrade {
  cardName: string;
  verifiedCondition: string;
  downgradeNote?: string | undefined;
}

export interface ReceivingAudit {
  orderId: string;
  trackingNumber?: string | undefined;
  downgrades?: readonly Downgrade[] | undefined;
}

/** The parcel is here and was looked through. The payout waits for the owner. */
export function auditTradeInOrderByBarcode({ orderId, trackingNumber, downgrades = [] }: ReceivingAudit): { order?: TradeInBuyOrder; summary: string } {
  const found = buyOrders.getState().find((order) => order.orderId.toLowerCase() === orderId.trim().toLowerCase());
  if (!found) return { summary: `❌ Buy Order "${orderId}" not found in local trade-in ledger.` };
  const items = downgrades.filter(({ cardName }) => cardName).reduce<readonly TradeInLineItem[]>((lines, downgrade) => applyDowngrade(lines, downgrade, found), found.items);
  const { cash, credit } = totalsOf(items);
  const order: TradeInBuyOrder = {
    ...found,
    ...(trackingNumber?.trim() && { trackingNumber: trackingNumber.trim() }),
    items: [...items], verifiedCashTotalUsd: cash, verifiedCreditTotalUsd: credit, status: "ready_for_payout", updatedAt: Date.now(),
  };
  buyOrders.update((orders) => orders.map((known) => (known.orderId === order.orderId ? order : known)));
  const difference = toCents(cash - order.quotedCashTotalUsd);
  const missing = downgrades.filter(({ cardName }) => cardName && lineOf(found.items, cardName) < 0).map(({ cardName }) => cardName);
  return {
    order,
    summary: [
      `=== 🔍 BARCODE RECEIVING AUDIT COMPLETE: ${order.orderId} ===`,
      `• Seller: ${order.sellerName} | Payout Target: ${order.payoutMethod.toUpperCase()} (${order.payoutHandle})`,
      `• Original Quoted Cash: $${usd(order.quotedCashTotalUsd)} -> Verified Cash After Inspection: $${usd(cash)} (${difference >= 0 ? "+" : "-"}$${usd(Math.abs(difference))})`,
      `• Verified Store Credit Option: $${usd(credit)}`,
      "• 🔒 FINANCIAL SAFETY LOCK: nothing is paid yet. The owner pays the seller himself.",
      ...(missing.length > 0 ? [`• The order has no ${missing.join(", ")}, so nothing was taken off for it.`] : []),
    ].join("\n"),
  };
}

function applyDowngrade(lines: readonly TradeInLineItem[], { cardName, verifiedCondition, downgradeNote }: Downgrade, order: TradeInBuyOrder): readonly TradeInLineItem[] {
  const index = lineOf(lines, cardName);
  return lines.map((line, position) => (position !== index ? line : {
    ...line,
    verifiedCondition,
    downgradeNote: downgradeNote || `Downgraded from ${line.declaredCondition} to ${verifiedCondition} during receiving inspection.`,
    ...pricesOf(line.marketUnitUsd, verifiedCondition, order),
  }));
}

function lineOf(lines: readonly TradeInLineItem[], cardName: string): number {
  const names = lines.map((line) => line.cardName.trim().toLowerCase());
  const wanted = cardName.trim().toLowerCase();
  // "Charizard" isn't the "Charizard ex" that stands above it.
  return names.includes(wanted) ? names.indexOf(wanted) : names.findIndex((name) => name.includes(wanted));
}
