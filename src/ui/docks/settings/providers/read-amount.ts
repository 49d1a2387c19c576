import { typedAmount } from "#common/text/typed-number.ts";

/** Undefined for an emptied field, null for a text that is no amount. */
export function readAmount(text: string): number | undefined | null {
  if (!text.trim()) return undefined;
  const amount = typedAmount(text);
  return Number.isFinite(amount) && amount >= 0 ? amount : null;
}
