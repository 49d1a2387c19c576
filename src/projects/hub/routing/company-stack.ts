import { z } from "zod";
import { readableField } from "#common/readable.ts";
import { services } from "#common/services/services.ts";

/** The outside services that a company works with. */
export const companyStackSchema = z.object({
  telephonyProvider: readableField(z.enum(["telnyx", "twilio", "openphone", "ringcentral", "google_voice"])),
  crmOrQuotingProvider: readableField(
    z.enum(["jobber", "housecall_pro", "servicetitan", "yardbook", "workiz", "hubspot"]),
  ),
  accountingProvider: readableField(z.enum(["quickbooks", "xero", "freshbooks", "wave"])),
  payrollProvider: readableField(z.enum(["gusto", "adp", "rippling", "quickbooks_payroll"])),
  webhookToken: readableField(z.string()),
  connectedApiProviders: readableField(z.array(z.string())),
  shopifyShopDomain: readableField(z.string()),
  homeAssistantBaseUrl: readableField(z.string()),
});
export type CompanyStackConfig = z.infer<typeof companyStackSchema>;

/** The stack with what these addresses and names tell of it. What is known stays. */
export function detectCompanyStack(known: CompanyStackConfig, texts: readonly string[]): { stack: CompanyStackConfig; isDetected: boolean } {
  const text = texts.join(" ").toLowerCase().trim();
  const found = services.flatMap(({ id, use, sign }) => (use && !known[use] && sign?.test(text) ? [[use, id] as const] : []));
  // Of two signs for one field, the later entry would win.
  const detected = companyStackSchema.parse(Object.fromEntries(found.toReversed()));
  const stack = { ...known, ...detected };
  if (text && !stack.payrollProvider && stack.accountingProvider === "quickbooks") stack.payrollProvider = "quickbooks_payroll";
  return { stack, isDetected: found.length > 0 };
}
