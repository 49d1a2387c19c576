/** "+49 0171 …": after these countries, nobody is reached by the 0 that calls within them begin with. Others, such as Italy, keep it. */
const spareZero = /^(3[1-3]|353|4[1346-9]|6[14])0/;

/** With its country in front, as "+19185550199"; "" for text that is no phone number. Ten digits are taken for a North American one, which never begins with 0 or 1. */
export function normalizePhone(text: string): string {
  // Address books add marks that nobody sees, and people and services say whose it is, or what for: "Tel. …", "whatsapp:…", "… (mobile)".
  const trimmed = text.normalize("NFKC").replace(/\p{Cf}/gu, "").trim().replace(/^\p{L}[\p{L}\s.'’-]{0,40}:?\s*(?=[+(\d])/u, "").replace(/(?<=\d)\s*\([^)\d]*\)$/, "").replace(/^00(?=[1-9])/, "+").replace(/^(\+[\d\s]+)\(0\)/, "$1");
  if (!/^\+?[\d\s()./\p{Pd}]+$/u.test(trimmed)) return "";
  const written = trimmed.replace(/\D/g, "");
  const digits = trimmed.startsWith("+") ? written.replace(spareZero, "$1") : written;
  if (trimmed.startsWith("+")) return digits.length >= 8 && digits.length <= 15 ? `+${digits}` : "";
  return /^1?[2-9]\d{9}$/.test(digits) ? `+1${digits.slice(-10)}` : "";
}
