/*
 * Draws a single card with fields for a VIN and a part, an empty output for the result, and a
 * table. The table is fixed text from the two lists at the top, built through one row helper, so
 * it comes out the same at each call.
 */
import { escapeHtml } from "#common/text/escape-html.ts";
import { card } from "./html.ts";

const columns = ["Wholesale Portal", "Brand & Part #", "Shop Cost", "Core Charge", "List / Customer Price", "Stock & ETA"];
/**
 * Cells match the columns by place alone, so a new column needs a cell at the same place in every
 * row.
 */
const examples = [
  ["Example Portal A", "OEM WP-1001", "$118.40", "$0.00", "$189.95", "In stock, today"],
  ["Example Portal B", "Aftermarket WP-2002", "$74.10", "$12.00", "$129.95", "In stock, tomorrow"],
  ["Example Portal C", "Rebuilt WP-3003", "$52.75", "$25.00", "$99.95", "2 left, 3 days"],
];

/** What a vehicle is, and where its part costs least. */
export function partsHunter(): string {
  // Cells are escaped here, so the lists above hold plain text, such as the bare ampersand in
  // "Brand & Part #".
  const row = (cells: readonly string[], tag: "td" | "th") => `<tr>${cells.map((cell) => `<${tag}>${escapeHtml(cell)}</${tag}>`).join("")}</tr>`;
  return card({
    badge: "🔧 FEDERAL NHTSA vPIC 17-DIGIT VIN DECODER & WHOLESALE PARTS MATRIX",
    content: `<div class="form-row">
    <input id="vin" class="input" maxlength="500" placeholder="Enter 17-Digit VIN..." aria-label="VIN">
    <input id="wantedPart" class="input" placeholder="Part needed (e.g. Water Pump, Brake Pads)..." aria-label="Part needed">
    <button type="button" class="btn btn-primary" onclick="decodeVinLive()">🔍 Decode VIN &amp; Compare Portals</button>
  </div>
  <output id="vinResult" class="result"></output>
  <p class="hint">These rows are an example. With a part above, your bot compares real offers.</p>
  <table class="table">${row(columns, "th")}${examples.map((cells) => row(cells, "td")).join("")}</table>`,
  });
}
