/**
 * Reckons in whole cents: at 450 for 100 g, 250 g cost 1125, and the discount makes 4500 of 5000.
 */
export interface Tea {
  name: string;
  /** For 100 g, in cents. */
  price: number;
}

export const discount = 0.1;

export function priceOf(tea: Tea, grams: number): number {
  return Math.round((tea.price * grams) / 100);
}

export function discounted(cents: number): number {
  return Math.round(cents * (1 - discount));
}
