import { storedList } from "#platform/storage/stored-list.ts";
import { buildPrintableBarcodePackingSlipHtml } from "./receiving-slip.ts";
import { isSameSet, pricesOf, toCents, totalsOf, tradeInOrderSchema, type TradeInBuyOrder, type TradeInLineItem } from "./trade-in-order.ts";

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
  const former = formerOffer(offer);
  const order: TradeInBuyOrder = {
    orderId: former?.orderId ?? newOrderId(now),
    sellerName: offer.sellerName || "Customer Trade-In",
    sellerPhoneOrHandle: offer.sellerPhoneOrHandle || former?.sellerPhoneOrHandle || "SMS Seller",
    payoutMethod: offer.payoutMethod || former?.payoutMethod || "cash_app",
    payoutHandle: offer.payoutHandle || former?.payoutHandle || "$CustomerCashTag",
    ...shares,
    ...(trackingNumber ? { trackingNumber, carrier: "USPS" } : {}),
    status: trackingNumber ? "in_transit" : "awaiting_shipment",
    items,
    quotedCashTotalUsd: cash, quotedCreditTotalUsd: credit, verifiedCashTotalUsd: cash, verifiedCreditTotalUsd: credit,
    createdAt: now, updatedAt: now,
  };
  buyOrders.update((orders) => [order, ...orders.filter(({ orderId }) => orderId !== order.orderId)]);
  const ofOtherSets = items.filter(({ setName }, index) => offer.cards[index]?.setName && !isSameSet(setName, offer.cards[index].setName));
  const unknown = items.filter(({ downgradeNote }) => downgradeNote).map(({ cardName }) => cardName);
  return {
    order,
    barcodeSlipHtml: buildPrintableBarcodePackingSlipHtml(order),
    summary: [
      `=== 🏷️ TCG TRADE-IN BUY ORDER CREATED: ${order.orderId} ===`,
      `• Seller: ${order.sellerName} (${order.sellerPhoneOrHandle}) | Payout: ${order.payoutMethod.toUpperCase()} (${order.payoutHandle})`,
      `• Quoted Cash Offer (${Math.round(shares.cashPercentage * 100)}%): $${usd(cash)} | Store Credit (${Math.round(shares.creditPercentage * 100)}%): $${usd(credit)}`,
      ...(former ? [`• It takes the place of the former offer for these cards: $${usd(former.quotedCashTotalUsd)} in cash.`] : []),
      `• Tracking: ${trackingNumber || "Pending seller USPS/UPS tracking attachment"}`,
      `• Printable Code-128 Barcode Receiving Slip generated for #${order.orderId}.`,
      ...(unknown.length > 0 ? [`• No price is known for ${unknown.join(", ")}: $${usd(standInPriceUsd)} stands in for it. Look the price up and quote anew.`] : []),
      ...ofOtherSets.map(({ cardName, setName }) => `• The price of ${cardName} is that of "${setName}": nothing is known of the set that was named. Look it up and quote anew.`),
    ].join("\n"),
  };
}

/** The owner offers the same seller another price for the same cards, which haven't come yet: both together would be paid twice. */
function formerOffer({ sellerName, cards }: TradeInOffer): TradeInBuyOrder | undefined {
  const plain = (name: string) => name.trim().toLowerCase();
  const namesIn = (lines: readonly Pick<OfferedCard, "cardName">[]) => lines.map(({ cardName }) => plain(cardName)).sort().join("\n");
  return buyOrders.getState().find((order) => sellerName && order.status === "awaiting_shipment" && plain(order.sellerName) === plain(sellerName) && namesIn(order.items) === namesIn(cards));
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
  /** An order may hold the same card twice. */
  setName?: string | undefined;
  foil?: boolean | undefined;
  /** Of how many copies; of all without one. */
  quantity?: number | undefined;
  verifiedCondition: string;
  downgradeNote?: string | undefined;
}

export interface ReceivingAudit {
  orderId: string;
  trackingNumber?: string | undefined;
  downgrades?: readonly Downgrade[] | undefined;
}

/** The slip has asterisks around its number, and some write it without the dashes. */
export function findBuyOrder(orderId: string): TradeInBuyOrder | undefined {
  const plain = (id: string) => id.replace(/[^a-z\d]/gi, "").toLowerCase();
  return buyOrders.getState().find((order) => plain(order.orderId) === plain(orderId));
}

/** The parcel is here and was looked through. The payout waits for the owner. */
export function auditTradeInOrderByBarcode({ orderId, trackingNumber, downgrades = [] }: ReceivingAudit): { order?: TradeInBuyOrder; summary: string } {
  const found = findBuyOrder(orderId);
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
  const missing = downgrades.filter((downgrade) => downgrade.cardName && !lineOf(found.items, downgrade)).map(({ cardName }) => cardName);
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

function applyDowngrade(lines: readonly TradeInLineItem[], downgrade: Downgrade, order: TradeInBuyOrder): readonly TradeInLineItem[] {
  const line = lineOf(lines, downgrade);
  if (!line) return lines;
  const { verifiedCondition, downgradeNote, quantity } = downgrade;
  const checked = {
    ...line,
    verifiedCondition,
    downgradeNote: downgradeNote || `Downgraded from ${line.declaredCondition} to ${verifiedCondition} during receiving inspection.`,
    ...pricesOf(line.marketUnitUsd, verifiedCondition, order),
  };
  // The same may be told twice.
  const id = `${line.id}_${verifiedCondition}`;
  const known = lines.find((other) => other.id === id);
  const copies = line.quantity + (known?.quantity ?? 0);
  const pieces = quantity && quantity < copies ? [{ ...line, quantity: copies - quantity }, { ...checked, id, quantity }] : [{ ...checked, quantity: copies }];
  return lines.filter((other) => other !== known).flatMap((other) => (other === line ? pieces : [other]));
}

function lineOf(lines: readonly TradeInLineItem[], { cardName, setName, foil }: Downgrade): TradeInLineItem | undefined {
  const wanted = cardName.trim().toLowerCase();
  const nameOf = (line: TradeInLineItem) => line.cardName.trim().toLowerCase();
  // "Charizard" isn't the "Charizard ex" that stands above it.
  const exact = lines.filter((line) => nameOf(line) === wanted);
  const named = exact.length > 0 ? exact : lines.filter((line) => nameOf(line).includes(wanted));
  const meant = named.filter((line) => (!setName || isSameSet(line.setName, setName)) && (foil === undefined || line.foil === foil));
  return meant[0] ?? (named.length === 1 ? named[0] : undefined);
}
