/*
 * Builds the shop's list of mail-in trade-ins as HTML strings. The outer function gives a lasting
 * element and the inner one its content, so that the content can be replaced alone. Orders are
 * read from the store at each call, and each becomes an article with its lines, slip and buttons.
 */
import { dollars } from "#common/text/dollars.ts";
import { escapeHtml } from "#common/text/escape-html.ts";
import { buildPrintableBarcodePackingSlipHtml } from "../../vertical/receiving-slip.ts";
import type { TradeInBuyOrder } from "../../vertical/trade-in-order.ts";
import { buyOrders } from "../../vertical/trade-in-orders.ts";
import { card, sendButton } from "./html.ts";

/**
 * Typed over every status, so that a new one without a label fails the type check.
 */
const states: Readonly<Record<TradeInBuyOrder["status"], string>> = {
  awaiting_shipment: "Awaiting shipment", in_transit: "In transit", received_auditing: "Being checked", ready_for_payout: "Ready for payout",
};

export function tradeInDesk(): string {
  return `<div id="tradeIns" class="below not-printed">${tradeIns()}</div>`;
}

/** Collections that the shop buys by mail. "" before the first. The page puts them anew with each change. */
export function tradeIns(): string {
  const orders = buyOrders.getState();
  if (orders.length === 0) return "";
  return card({ badge: `🏷️ TRADE-IN RECEIVING DESK (${orders.length})`, content: orders.map(tradeIn).join("") });
}

function tradeIn(order: TradeInBuyOrder): string {
  const { orderId, sellerName, status, items, verifiedCashTotalUsd, payoutMethod, payoutHandle } = order;
  // Plain text until the list below escapes each line as a whole. Escaped here as well, "&" would
  // show as "&amp;".
  const lines = items.map(({ cardName, setName, quantity, verifiedCondition, cashOfferUnitUsd, downgradeNote }) =>
    `${quantity} × ${cardName} (${setName}, ${verifiedCondition}) — ${dollars(cashOfferUnitUsd)}${downgradeNote ? ` • ${downgradeNote}` : ""}`);
  const payout = `I approve the payout of ${dollars(verifiedCashTotalUsd)} by ${payoutMethod} to ${payoutHandle} for the trade-in order ${orderId}. Pay it only once.`;
  // Printing looks for a div directly inside the details, so the slip's HTML needs one at its top
  // level. The order's id reaches the remove button through a data attribute, which keeps it out
  // of the script in onclick.
  return `<article class="stack"><h3 class="row"><span>${escapeHtml(`${orderId}: ${sellerName}`)}</span><span>${dollars(verifiedCashTotalUsd)} • ${states[status]}</span></h3>
  <ul>${lines.map((line) => `<li>${escapeHtml(line)}</li>`).join("")}</ul>
  <details><summary>Receiving slip</summary>${buildPrintableBarcodePackingSlipHtml(order)}</details>
  <div class="form-row"><button type="button" class="btn" onclick="printOnly(this.closest('article').querySelector('details > div'))">🖨️ Print Slip</button>
  ${status === "ready_for_payout" ? sendButton("🔒 Owner Approve Payout", payout, "btn-primary") : ""}
  <button type="button" class="btn" data-order="${escapeHtml(orderId)}" onclick="removeTradeIn(this.dataset.order)">Take off the List</button></div></article>`;
}
