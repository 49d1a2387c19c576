/*
 * Builds a trade-in order's receiving slip as an HTML fragment with inline styles, so it needs no
 * stylesheet. The order's texts are escaped on their way into the markup, and the order ID is
 * drawn as an SVG of bars with the ID in print below.
 */
import { dollars } from "#common/text/dollars.ts";
import { escapeHtml } from "#common/text/escape-html.ts";
import type { TradeInBuyOrder } from "./trade-in-order.ts";

/** Lies in the parcel, or is printed for it. */
export function buildPrintableBarcodePackingSlipHtml(order: TradeInBuyOrder): string {
  const { sellerName, sellerPhoneOrHandle, payoutMethod, payoutHandle, trackingNumber, quotedCashTotalUsd, quotedCreditTotalUsd } = order;
  return `<div style="background:#fff;color:#111;border:2px dashed #111;padding:16px;font-family:monospace">
  <div style="display:flex;justify-content:space-between;gap:16px">
    <div>
      <strong>VYRA TCG TRADE-IN RECEIVING SLIP</strong>
      <div>Seller: ${escapeHtml(sellerName)} (${escapeHtml(sellerPhoneOrHandle)})</div>
      <div>Payout: ${escapeHtml(payoutMethod.toUpperCase())} (${escapeHtml(payoutHandle)}) • Tracking: ${escapeHtml(trackingNumber || "Pending")}</div>
    </div>
    ${barPattern(order.orderId)}
  </div>
  <div>Quoted Cash: ${dollars(quotedCashTotalUsd)} | Quoted Store Credit: ${dollars(quotedCreditTotalUsd)}</div>
</div>`;
}

/** For the eye: no scanner reads it. */
function barPattern(orderId: string): string {
  const bars: string[] = [];
  let x = 10;
  // Reads x at the moment of the call, so each bar must be drawn before x moves on.
  const bar = (width: number) => void bars.push(`<rect x="${x}" y="8" width="${width}" height="46" fill="#000"/>`);
  for (const character of orderId) {
    // Each character gives two bars. "A" is 65: a bar of 4 at x = 10, a gap of 2, a bar of 2 at
    // 16, and the next character starts at 21.
    const code = character.charCodeAt(0);
    const first = (code % 3) + 2;
    bar(first);
    x += first + ((code >> 2) % 2) + 2;
    const second = ((code >> 4) % 3) + 1;
    bar(second);
    x += second + 3;
  }
  const width = x + 12;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="72" viewBox="0 0 ${width} 72"><rect width="${width}" height="72" fill="#fff"/>${bars.join("")}<text x="${width / 2}" y="66" text-anchor="middle" font-family="monospace" font-size="12" font-weight="bold">*${escapeHtml(orderId)}*</text></svg>`;
}
