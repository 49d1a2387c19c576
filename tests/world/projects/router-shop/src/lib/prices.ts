/**
 * Keeps prices in whole cents, so sums stay exact, and turns 450 into "€4.50" for display.
 */
export const products = [
  { id: "assam", name: "Assam", cents: 450 },
  { id: "sencha", name: "Sencha", cents: 620 },
];

export function showPrice(cents: number): string {
  return `€${(cents / 100).toFixed(2)}`;
}
