import type { AppSettings } from "#settings/app-settings.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";

const personalData = [
  /[\w.%+-]+@[a-z\d.-]+\.[a-z]{2,}/i,
  // A telephone number.
  /(?:\+?1[\s.-]?)?(?:\(\d{3}\)|\d{3})[\s.-]\d{3}[\s.-]\d{4}\b/,
  // A social security number.
  /\b\d{3}-\d{2}-\d{4}\b/,
  // Numbers of cards and accounts.
  /\b\d(?:[ -]?\d){9,18}\b/,
  /\b[A-Z]{2}\d{2}(?: ?[A-Z\d]{4}){2,7}(?: ?[A-Z\d]{1,3})?\b/,
  /\b(?:sk-[a-z\d]{12}|AIza[\w-]{20}|ghp_[a-z\d]{20})/i,
  /\$\d{1,3}(?:,\d{3})*\.\d{2}/,
  // A street address.
  /\b\d{2,5}\s+[a-z]{2,}\s+(?:street|st|avenue|ave|road|rd|boulevard|blvd|drive|dr|lane|ln|court|ct|way)\b/i,
];

/** With a time behind it, it looks like an account: "2026-12-31 20:15" */
const date = /(?<![\d-])(?:\d{4}-[01]\d-[0-3]\d|[0-3]?\d-[0-3]?\d-\d{4})(?![\d-])/g;

/** Only the voices of this machine may have such a sentence. The owner may have decided so since the speech began. */
export function staysOnMachine(text: string, settings: AppSettings): boolean {
  return isLocalOnly(settings) || isLocalOnly(loadSettings()) || containsPersonalDataForTts(text);
}

export function containsPersonalDataForTts(text: string): boolean {
  const telling = text.replace(date, "then");
  return personalData.some((kind) => kind.test(telling));
}
