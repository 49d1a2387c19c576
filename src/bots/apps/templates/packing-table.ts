import { buyerStacks, getBuyerStacks, type BuyerStack } from "../../vertical/buyer-stacks.ts";
import { card, escapeHtml, sendButton } from "./html.ts";

const dollars = (amount: number) => `$${amount.toFixed(2)}`;

/** What to pack after a live sale, and what to hold back until it is paid. */
export function packingTable(): string {
  const stacks = getBuyerStacks();
  const cleared = stacks.filter(({ paymentStatus }) => paymentStatus === "CLEARED");
  const held = stacks.filter((stack) => !cleared.includes(stack));
  const ready = card({
    badge: `🟢 CLEARED & PAID — READY TO PACK & SHIP (${cleared.length} Buyer Stacks)`,
    content: `<button type="button" class="btn btn-primary" onclick="print()">🖨️ Print Cleared Slips</button>${cleared.map(slip).join("")}`,
  });
  const waiting = card({
    badge: `🔴 PAYMENT DECLINED / PENDING — QUARANTINED DO NOT SHIP (${held.length})`,
    look: "badge-red",
    content: held.map(heldStack).join(""),
  });
  const hint = buyerStacks.getState().length === 0 ? '<p class="hint">No sale is noted yet: these buyers are an example.</p>' : "";
  return `${hint}<div class="grid-2">${ready}<div class="not-printed">${waiting}</div></div>`;
}

function slip({ buyerHandle, items, totalPaidUsd, combinedWeightOz, shippingAddressSummary, packingSlipBarcode }: BuyerStack): string {
  const lots = items.map(({ lotNumber, itemTitle, setName, collectorNumber, hammerPriceUsd }) =>
    `Lot #${lotNumber}: ${itemTitle} (${setName} #${collectorNumber}) — ${dollars(hammerPriceUsd)}`);
  return stack(`${buyerHandle} (${items.length} Lots Combined)`, `${dollars(totalPaidUsd)} • ${combinedWeightOz} oz`, [
    `${shippingAddressSummary} • Barcode: ${packingSlipBarcode}`, ...lots,
  ]);
}

function heldStack({ buyerHandle, items, totalPaidUsd, shippingAddressSummary }: BuyerStack): string {
  const lots = items.map(({ lotNumber, itemTitle, hammerPriceUsd }) => `Lot #${lotNumber}: ${itemTitle} (${dollars(hammerPriceUsd)})`);
  return stack(`🚫 ${buyerHandle} (HOLD IN QUARANTINE BIN)`, `${dollars(totalPaidUsd)} DECLINED`, [shippingAddressSummary, ...lots])
    + sendButton("💬 Send Payment Retry Reminder", `Send polite payment retry reminder to ${buyerHandle}`);
}

function stack(heading: string, sum: string, lines: readonly string[]): string {
  return `<article class="stack"><h3 class="row"><span>${escapeHtml(heading)}</span><span>${escapeHtml(sum)}</span></h3>
  <ul>${lines.map((line) => `<li>${escapeHtml(line)}</li>`).join("")}</ul></article>`;
}
