/** With its country in front, as "+19185550199"; "" for text that is no phone number. Ten digits are taken for a North American one, which never begins with 0 or 1. */
export function normalizePhone(text: string): string {
  // Address books add marks that nobody sees, and people and services say whose it is, or what for: "Tel. …", "whatsapp:…", "… (mobile)".
  const trimmed = text.normalize("NFKC").replace(/\p{Cf}/gu, "").trim().replace(/^\p{L}[\p{L}\s.'’-]{0,40}:?\s*(?=[+(\d])/u, "").replace(/(?<=\d)\s*\([^)\d]*\)$/, "").replace(/^00(?=[1-9])/, "+").replace(/^(\+[\d\s]+)\(0\)/, "$1");
  if (!/^\+?[\d\s()./\p{Pd}]+$/u.test(trimmed)) return "";
  const digits = trimmed.replace(/\D/g, "");
  if (trimmed.startsWith("+")) return digits.length >= 8 && digits.length <= 15 ? `+${digits}` : "";
  return /^1?[2-9]\d{9}$/.test(digits) ? `+1${digits.slice(-10)}` : "";
}
