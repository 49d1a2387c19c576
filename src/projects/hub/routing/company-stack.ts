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

type ProviderField = "telephonyProvider" | "crmOrQuotingProvider" | "accountingProvider" | "payrollProvider";

/** What an address or a saved login's name shows of a service: "pasta-gusto.com" shows nothing. The first that matches a field holds. */
const signs: readonly (readonly [ProviderField, string, RegExp])[] = [
  ["telephonyProvider", "telnyx", /telnyx/],
  ["telephonyProvider", "twilio", /twilio/],
  ["telephonyProvider", "openphone", /openphone|(?<![\w-])quo\.com/],
  ["telephonyProvider", "ringcentral", /ringcentral/],
  ["telephonyProvider", "google_voice", /voice\.google\.com/],
  ["crmOrQuotingProvider", "jobber", /jobber/],
  ["crmOrQuotingProvider", "housecall_pro", /housecall/],
  ["crmOrQuotingProvider", "servicetitan", /servicetitan/],
  ["crmOrQuotingProvider", "yardbook", /yardbook/],
  ["crmOrQuotingProvider", "workiz", /workiz/],
  ["crmOrQuotingProvider", "hubspot", /hubspot/],
  ["accountingProvider", "quickbooks", /quickbooks|\bqbo\b/],
  ["accountingProvider", "xero", /(?<![\w-])xero\.com/],
  ["accountingProvider", "freshbooks", /freshbooks/],
  ["accountingProvider", "wave", /\bwaveapps\b/],
  ["payrollProvider", "gusto", /(?<![\w-])gusto\.com/],
  ["payrollProvider", "adp", /(?<![\w-])adp\.com/],
  ["payrollProvider", "rippling", /(?<![\w-])rippling\.com/],
];

/** The stack with what these addresses and names tell of it. What is known stays. */
export function detectCompanyStack(known: CompanyStackConfig, texts: readonly string[]): { stack: CompanyStackConfig; isDetected: boolean } {
  const text = texts.join(" ").toLowerCase().trim();
  const found = signs.filter(([field, , sign]) => !known[field] && sign.test(text));
  // Of two signs for one field, the later entry would win.
  const detected = companyStackSchema.parse(Object.fromEntries(found.toReversed().map(([field, provider]) => [field, provider])));
  const stack = { ...known, ...detected };
  if (text && !stack.payrollProvider && stack.accountingProvider === "quickbooks") stack.payrollProvider = "quickbooks_payroll";
  return { stack, isDetected: found.length > 0 };
}
