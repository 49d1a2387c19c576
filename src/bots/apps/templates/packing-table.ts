/*
 * Turns the buyers' stacks of a live sale into HTML: a form to note lots, then one card to pack
 * from and one to hold back. The form comes from packingTable, while saleLists reads the shared
 * stacks afresh at each call and sorts them by payment. Each stack passes through slip or
 * heldStack, which put together plain text, and then through stack, where that text is escaped.
 */
import { dollars } from "#common/text/dollars.ts";
import { escapeHtml } from "#common/text/escape-html.ts";
import { buyerStacks, getBuyerStacks, type BuyerStack } from "../../vertical/buyer-stacks.ts";
import { card, sendButton } from "./html.ts";

/** What to pack after a live sale, and what to hold back until it is paid. */
export function packingTable(): string {
  // The form stays outside #saleLists, so new lists can replace the old ones without wiping what
  // is half typed. Waiting is the first option, so a lot counts as unpaid unless somebody picks
  // otherwise.
  return `<div class="form-row not-printed">
  <label class="label">Buyer<input id="saleBuyer" class="input" size="12" autocomplete="off"></label>
  <label class="label">Won<input id="saleItem" class="input" size="20" autocomplete="off"></label>
  <label class="label">Lot<input id="saleLot" class="input" size="4" inputmode="numeric" autocomplete="off"></label>
  <label class="label">Price (US$)<input id="salePrice" class="input" size="8" inputmode="decimal" autocomplete="off"></label>
  <label class="label">Payment<select id="salePayment" class="input"><option value="PENDING">Waiting</option><option value="CLEARED">Paid</option><option value="DECLINED">Declined</option></select></label>
  <button type="button" class="btn btn-primary" onclick="noteSaleLot()">Add</button>
  ${sendButton("📥 Read the Sale's Orders", "Read the orders of my live sale in the browser, and note here what each buyer has won and whether it is paid.")}
</div>
<div id="saleLists">${saleLists()}</div>`;
}

/** The page puts these anew whenever somebody notes something. */
export function saleLists(): string {
  // Example buyers get no buttons, as no noted sale stands behind them that could be changed.
  const isExample = buyerStacks.getState().length === 0;
  const stacks = getBuyerStacks();
  const cleared = stacks.filter(({ paymentStatus }) => paymentStatus === "CLEARED");
  // Whatever isn't CLEARED is held, even a status this code doesn't know: of one CLEARED, one
  // PENDING and one DECLINED, one is ready and two wait.
  const held = stacks.filter((stack) => !cleared.includes(stack));
  const ready = card({
    badge: `🟢 CLEARED & PAID — READY TO PACK & SHIP (${cleared.length} Buyer Stacks)`,
    content: `<button type="button" class="btn btn-primary" onclick="print()">🖨️ Print Cleared Slips</button>${cleared.map((stack) => slip(stack, isExample)).join("")}`,
  });
  const waiting = card({
    badge: `🔴 PAYMENT DECLINED / PENDING — QUARANTINED DO NOT SHIP (${held.length})`,
    look: "badge-red",
    content: held.map((stack) => heldStack(stack, isExample)).join(""),
  });
  const hint = isExample ? '<p class="hint">No sale is noted yet: these buyers are an example.</p>' : "";
  return `${hint}<div class="grid-2">${ready}<div class="not-printed">${waiting}</div></div>`;
}

function slip(buyer: BuyerStack, isExample: boolean): string {
  const { buyerHandle, items, totalPaidUsd, combinedWeightOz, shippingAddressSummary, packingSlipBarcode } = buyer;
  const lots = items.map((lot) => {
    // Empty parts drop out: set "Base Set" with number "4" gives "(Base Set #4)", the number alone
    // "(#4)", and neither leaves no brackets.
    const print = [lot.setName, lot.collectorNumber && `#${lot.collectorNumber}`].filter(Boolean).join(" ");
    return `${nameOf(lot)}${print && ` (${print})`} — ${dollars(lot.hammerPriceUsd)}`;
  });
  const weight = combinedWeightOz > 0 ? ` • ${combinedWeightOz} oz` : "";
  return stack(`${buyerHandle} (${items.length} Lots Combined)`, dollars(totalPaidUsd) + weight, [
    [shippingAddressSummary, `Barcode: ${packingSlipBarcode}`].filter(Boolean).join(" • "), ...lots,
  ], isExample ? "" : changeButton("📦 Shipped", buyer, "SHIPPED"));
}

function heldStack(buyer: BuyerStack, isExample: boolean): string {
  const { buyerHandle, items, totalPaidUsd, paymentStatus, shippingAddressSummary } = buyer;
  const lots = items.map((lot) => `${nameOf(lot)} (${dollars(lot.hammerPriceUsd)})`);
  const buttons = [
    changeButton("✅ Paid", buyer, "CLEARED"),
    sendButton("💬 Send Payment Retry Reminder", `Send polite payment retry reminder to ${buyerHandle}`),
    changeButton("Take off the List", buyer, "REMOVED"),
  ];
  return stack(`🚫 ${buyerHandle} (HOLD IN QUARANTINE BIN)`, `${dollars(totalPaidUsd)} ${paymentStatus}`, [shippingAddressSummary, ...lots].filter(Boolean), isExample ? "" : buttons.join("\n"));
}

/**
 * With a lot number of 0 the title stands alone; 12 puts "Lot #12: " before it.
 */
function nameOf({ lotNumber, itemTitle }: BuyerStack["items"][number]): string {
  return lotNumber > 0 ? `Lot #${lotNumber}: ${itemTitle}` : itemTitle;
}

/**
 * The barcode is escaped and travels in a data attribute rather than in the script. Label and
 * change go in as they are, so they have to stay fixed words from this code.
 */
function changeButton(label: string, { packingSlipBarcode }: BuyerStack, change: string): string {
  return `<button type="button" class="btn" data-slip="${escapeHtml(packingSlipBarcode)}" onclick="changeSaleStack(this.dataset.slip, '${change}')">${label}</button>`;
}

/**
 * Heading, sum and lines are escaped here, so callers pass plain text; escaping it twice would
 * show the entities. The buttons are ready HTML, and an empty string leaves out their row.
 */
function stack(heading: string, sum: string, lines: readonly string[], buttons: string): string {
  return `<article class="stack"><h3 class="row"><span>${escapeHtml(heading)}</span><span>${escapeHtml(sum)}</span></h3>
  <ul>${lines.map((line) => `<li>${escapeHtml(line)}</li>`).join("")}</ul>${buttons && `<div class="form-row">${buttons}</div>`}</article>`;
}
