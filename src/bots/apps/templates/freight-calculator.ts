import { card } from "./html.ts";

const fields = [
  ["freightRate", "Gross load rate ($)", 2450, 1],
  ["loadedMiles", "Loaded miles", 680, 1],
  ["deadheadMiles", "Deadhead miles", 65, 1],
  ["milesPerGallon", "Truck miles per gallon", 8.5, 0.5],
  ["dieselPrice", "Diesel per gallon ($)", 3.85, 0.05],
] as const;

/** What a load really brings. */
export function freightCalculator(): string {
  const inputs = fields.map(([id, label, value, step]) =>
    `<label class="label">${label}<input id="${id}" class="input" type="number" min="0" step="${step}" value="${value}" oninput="calcFreight()"></label>`);
  return card({
    badge: "🚚 TRUE NET-PROFIT-PER-MILE CALCULATOR & FMCSA SAFER BROKER VERIFIER",
    pill: "Deadhead • Diesel Burn • Factoring Fee",
    content: `<div class="grid-3">${inputs.join("")}</div><output id="freightResult" class="result"></output>`,
  });
}
