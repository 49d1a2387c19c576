/** With its country in front, as "+19185550199"; "" for text that is no phone number. Ten digits are taken for a North American one, which never begins with 0 or 1. */
export function normalizePhone(text: string): string {
  // Address books add marks that nobody sees, and services say what the number is for.
  const trimmed = text.replace(/\p{Cf}/gu, "").trim().replace(/^(?:tel|sms|whatsapp):/i, "").replace(/^00(?=[1-9])/, "+").replace(/^(\+[\d\s]+)\(0\)/, "$1");
  if (!/^\+?[\d\s()./\p{Pd}]+$/u.test(trimmed)) return "";
  const digits = trimmed.replace(/\D/g, "");
  if (trimmed.startsWith("+")) return digits.length >= 8 && digits.length <= 15 ? `+${digits}` : "";
  return /^1?[2-9]\d{9}$/.test(digits) ? `+1${digits.slice(-10)}` : "";
}
