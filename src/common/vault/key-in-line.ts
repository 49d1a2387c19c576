/**
 * The key of a line that was copied whole, such as `export STRIPE_API_KEY="sk_…"`. Mails and documents put it between quotes of their own, with signs
 * that nobody sees.
 */
export function keyInLine(text: string): string {
  return text.replace(/\p{Cf}/gu, "").replace(/^[^=]*(?:KEY|TOKEN|SECRET)\w*\s*=\s*(?=[^\s=])/, "").replace(/^\s*["'`“”„‘’«»]|["'`“”‘’«»][\s;,]*$/g, "");
}
