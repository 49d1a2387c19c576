/** "$1,850.00" */
export function dollars(amount: number): string {
  // Rounds to whole cents, and puts a minus before the sign: "-$5.00".
  return amount.toLocaleString("en-US", { style: "currency", currency: "USD" });
}
