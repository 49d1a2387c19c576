/** Undefined for an emptied field, null for a text that is no amount. */
export function readAmount(text: string): number | undefined | null {
  if (!text.trim()) return undefined;
  const amount = Number(text.replace("$", "").replace(",", "."));
  return Number.isFinite(amount) && amount >= 0 ? amount : null;
}

/** What people copy from a model server's window often lacks the beginning. */
export function webAddress(typed: string): string {
  const address = typed.trim();
  return !address || /^https?:/i.test(address) ? address : `http://${address}`;
}
