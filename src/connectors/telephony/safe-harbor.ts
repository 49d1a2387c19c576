import { z } from "zod";
import { ownersText } from "#platform/storage/owners-text.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { deskUserOf } from "./receptionists.ts";

const waiverVersion = "2026-11-05-v1";
export const waiverText = "By modifying or disabling the default All-50-State Safe-Harbor AI & Call Recording disclosure greeting, or initiating outbound AI calls, Customer acknowledges sole legal responsibility for all federal, state, and local wiretapping, CIPA, TCPA, and AI disclosure laws and agrees to indemnify, defend, and hold harmless Vyra Bot Studio from any third-party claims, statutory damages ($500-$1,500 per-call TCPA claims or $5,000 CIPA claims), or regulatory fines.";

const waiverSchema = z.object({
  safeHarborEnabled: z.boolean(),
  waiverAccepted: z.boolean(),
  waiverAcceptedAt: z.string().nullable(),
  waiverAuditId: z.string().nullable(),
  waiverVersion: z.string(),
  customGreetingOverride: z.string(),
});
/** What the owner has decided about the greeting that callers hear. */
type ComplianceWaiver = z.infer<typeof waiverSchema>;

const replySchema = z.object({ waiverAuditId: z.string().min(1).optional().catch(undefined), createdAtUtc: z.string().min(1).optional().catch(undefined) });

export interface SafeHarborConfig extends Pick<ComplianceWaiver, "safeHarborEnabled" | "waiverAccepted" | "waiverAcceptedAt" | "waiverAuditId"> {
  defaultSafeHarborGreeting: string;
  customGreetingOverride?: string;
}

export interface SafeHarborChange {
  safeHarborEnabled: boolean;
  waiverAccepted: boolean;
  outboundConsentAttested: boolean;
  customGreetingOverride?: string | undefined;
}

const waiverOf = (companyId: string) => ownersText("daravor_telephony_compliance_waiver_v1", companyId, waiverSchema);

/** The greeting tells callers that an assistant answers, and that the call is recorded, unless the owner answers for another one himself. */
export function getSafeHarborReceptionistConfig(companyId: string, companyName = "Our Business", receptionistName = "Tuvo"): SafeHarborConfig {
  const stored = waiverOf(companyId).value;
  const isOverridden = stored !== undefined && !stored.safeHarborEnabled && stored.waiverAccepted;
  return {
    safeHarborEnabled: !isOverridden,
    waiverAccepted: stored?.waiverAccepted ?? false, waiverAcceptedAt: stored?.waiverAcceptedAt ?? null, waiverAuditId: stored?.waiverAuditId ?? null,
    defaultSafeHarborGreeting: `Thanks for calling ${companyName}! I'm ${receptionistName}, our AI receptionist, on a recorded and transcribed line—how can I help you today?`,
    ...(isOverridden && { customGreetingOverride: stored.customGreetingOverride }),
  };
}

export async function setSafeHarborReceptionistConfig(
  companyId: string, { safeHarborEnabled, waiverAccepted, outboundConsentAttested, customGreetingOverride = "" }: SafeHarborChange,
): Promise<{ ok: true; waiverAuditId: string; createdAtUtc: string } | { ok: false; error: string }> {
  if (!safeHarborEnabled && !waiverAccepted) {
    return { ok: false, error: "⚠️ Legal Responsibility Acknowledgment Required: To modify or disable the default All-50-State Safe-Harbor AI & Call Recording disclosure greeting, you must check the Compliance Override Waiver acknowledging that your business assumes 100% legal responsibility and indemnifies Vyra Bot Studio for all federal, state, and local wiretapping, CIPA, TCPA, and AI disclosure laws." };
  }
  const answer = await askGateway("/v1/telephony/compliance-waiver", {
    body: { companyId, safeHarborEnabled, outboundConsentAttested, waiverVersion, waiverText, customGreetingOverride }, email: deskUserOf(companyId),
  });
  const reply = replySchema.safeParse(answer.ok ? answer.body : {}).data ?? {};
  const { waiverAuditId = `local_waiver_${Date.now()}`, createdAtUtc = new Date().toISOString() } = reply;
  const waiver: ComplianceWaiver = {
    safeHarborEnabled, waiverAccepted, waiverAcceptedAt: safeHarborEnabled ? null : createdAtUtc, waiverAuditId, waiverVersion, customGreetingOverride,
  };
  waiverOf(companyId).write(waiver);
  return { ok: true, waiverAuditId, createdAtUtc };
}
