import { z } from "zod";
import { readableField } from "#common/readable.ts";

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
