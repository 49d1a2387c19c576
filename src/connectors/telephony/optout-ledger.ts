import { z } from "zod";
import { ownersText } from "#platform/storage/owners-text.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { normalizePhone } from "./phone-number.ts";
import { deskUserOf } from "./receptionists.ts";

/** Whatever else stands there of somebody: he wants no more texts. */
const ledgerSchema = z.record(z.string(), z.object({ reason: z.string().catch(""), optedOutAtUtc: z.iso.datetime().catch("") }).catch({ reason: "", optedOutAtUtc: "" }));
const ledgerOf = (companyId: string) => ownersText("daravor_sms_optout_ledger_v1", companyId, ledgerSchema);

/** Whoever has answered STOP gets no more text messages. */
export function recordSmsOptOut(companyId: string, phone: string, reason = "STOP_REPLY"): void {
  const phoneE164 = normalizePhone(phone);
  if (!phoneE164) return;
  const ledger = ledgerOf(companyId);
  ledger.write({ ...ledger.value, [phoneE164]: { reason, optedOutAtUtc: new Date().toISOString() } });
  void askGateway("/v1/telephony/sms-optout", { body: { companyId, phoneE164, text: reason }, email: deskUserOf(companyId) });
}

export function isPhoneOptedOutOfSms(companyId: string, phone: string): boolean {
  const phoneE164 = normalizePhone(phone);
  return phoneE164 !== "" && Object.hasOwn(ledgerOf(companyId).value ?? {}, phoneE164);
}

/** The latest first. */
export function listSmsOptOuts(companyId: string): { phone: string; optedOutAtUtc: string }[] {
  return Object.entries(ledgerOf(companyId).value ?? {}).map(([phone, { optedOutAtUtc }]) => ({ phone, optedOutAtUtc })).toSorted((one, other) => other.optedOutAtUtc.localeCompare(one.optedOutAtUtc));
}
