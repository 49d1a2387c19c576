import { discounted, priceOf, type Tea } from "./prices.ts";

export interface CartLine {
  tea: Tea;
  grams: number;
}

/** In cents. Whoever buys for 50 or more pays less. */
export function totalOf(cart: readonly CartLine[]): number {
  const sum = cart.reduce((total, { tea, grams }) => total + priceOf(tea, grams), 0);
  return sum >= 5000 ? discounted(sum) : sum;
}
