import { card } from "./html.ts";

const fields = [
  ["freightRate", "Gross load rate ($)", 2450],
  ["loadedMiles", "Loaded miles", 680],
  ["deadheadMiles", "Deadhead miles", 65],
  ["milesPerGallon", "Truck miles per gallon", 8.5],
  ["dieselPrice", "Diesel per gallon ($)", 3.85],
] as const;

/** What a load really brings. */
export function freightCalculator(): string {
  // In a number field, a browser leaves out the comma of "8,5" without a word.
  const inputs = fields.map(([id, label, value]) =>
    `<label class="label">${label}<input id="${id}" data-kept class="input" inputmode="decimal" autocomplete="off" value="${value}" oninput="calcFreight()"></label>`);
  return card({
    badge: "🚚 TRUE NET-PROFIT-PER-MILE CALCULATOR & FMCSA SAFER BROKER VERIFIER",
    pill: "Deadhead • Diesel Burn • Factoring Fee",
    content: `<div class="grid-3">${inputs.join("")}</div><output id="freightResult" class="result"></output>`,
  });
}
