/*
 * Builds a card with fields for a VIN and a part, and a table of example prices. The string is the
 * same at each call: the work is left to decodeVinLive and comparePortals, which the page must
 * offer as globals, since onclick finds them by name.
 */
import { card } from "./html.ts";

/** So that the shop sees what a comparison tells. The prices are nobody's. */
const examples = [
  ["Example: Dealer", "Factory 8C3Z-8501-A", "$214.50", "$0.00", "$329.99", "2 in stock • tomorrow"],
  ["Example: Warehouse", "Aftermarket WP-9014", "$118.75", "$15.00", "$189.99", "11 in stock • today"],
  ["Example: Online", "Rebuilt 58-672", "$74.20", "$25.00", "$139.99", "In stock • 3 days"],
] as const;
/**
 * In the order of the cells of each example. Nothing checks that the numbers of cells agree, so a
 * new column needs a new cell in each row.
 */
const columns = ["Wholesale Portal", "Brand & Part #", "Shop Cost", "Core Charge", "List / Customer Price", "Stock & ETA"] as const;

/** What a vehicle is, and what its parts cost. */
export function vinParts(): string {
  // Cells go in as HTML, unescaped. That suits the constants here; text from elsewhere would have
  // to be escaped first.
  const row = (cells: readonly string[], tag: "th" | "td") => `<tr>${cells.map((cell) => `<${tag}>${cell}</${tag}>`).join("")}</tr>`;
  return card({
    badge: "🔧 FEDERAL NHTSA vPIC 17-DIGIT VIN DECODER & WHOLESALE PARTS MATRIX",
    content: `<div class="form-row">
    <input id="vinField" class="input" maxlength="17" aria-label="VIN" placeholder="Enter 17-Digit VIN...">
    <input id="partField" class="input" aria-label="Part" placeholder="Part needed (e.g. Water Pump, Brake Pads)...">
    <button type="button" class="btn btn-primary" onclick="decodeVinLive()">🔍 Decode VIN & Compare Portals</button>
  </div>
  <output id="vinResult" class="result"></output>
  <div class="form-row"><button type="button" class="btn" onclick="comparePortals()">🛒 Ask for the Prices of This Part</button></div>
  <table class="table">${row(columns, "th")}${examples.map((cells) => row(cells, "td")).join("")}</table>`,
  });
}
