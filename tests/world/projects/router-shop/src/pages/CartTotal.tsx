/*
 * Adds up the cents and then formats them: 450 and 620 give "€10.70".
 */
import { showPrice } from "@/lib/prices";

export function CartTotal({ chosen }: { chosen: { cents: number }[] }) {
  return <p>Total: {showPrice(chosen.reduce((sum, { cents }) => sum + cents, 0))}</p>;
}
