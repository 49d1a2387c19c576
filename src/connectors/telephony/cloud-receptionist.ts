import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { normalizePhone } from "./phone-number.ts";
import { changeReceptionist, deskUserOf, possibleDeskUsers } from "./receptionists.ts";
import { getSafeHarborReceptionistConfig } from "./safe-harbor.ts";

export interface ReceptionistConfig {
  didE164: string;
  companyId?: string | undefined;
  companyName?: string | undefined;
  provider?: string | undefined;
  botName?: string | undefined;
  safeHarborEnabled?: boolean | undefined;
  greetingText?: string | undefined;
  systemInstructions?: string | undefined;
  ownerPhoneE164?: string | undefined;
  forwardedFromDidE164?: string | undefined;
  apiKey?: string | undefined;
  accountSid?: string | undefined;
  messagingProfileId?: string | undefined;
  callControlAppId?: string | undefined;
}

const field = <Value>(schema: z.ZodType<Value>) => schema.optional().catch(undefined);
const eventSchema = z.looseObject({
  id: field(z.union([z.string(), z.number()]).transform(String)), type: field(z.string()), from: field(z.string()), text: field(z.string()), urgent: field(z.boolean()),
  /** Epoch milliseconds. */
  at: field(z.number()),
});
/** A call or a message that the receptionist has taken. */
export type ReceptionistEvent = z.infer<typeof eventSchema>;

const okSchema = z.object({ ok: z.boolean() });
const inboxSchema = z.object({ events: entriesOf(eventSchema) });
const provisionSchema = z.object({ ok: z.literal(true), didE164: z.string() });

/** Tells the telephone service how the receptionist answers. */
export async function syncCloudReceptionistConfig(config: ReceptionistConfig): Promise<{ ok: boolean; didE164?: string }> {
  const didE164 = normalizePhone(config.didE164);
  if (!didE164) return { ok: false };
  const { companyId = "default_company", companyName = "Business Receptionist", provider = "telnyx", botName = "Tuvo" } = config;
  const email = deskUserOf(companyId);
  const harbor = getSafeHarborReceptionistConfig(companyId, config.companyName, botName);
  const body = {
    didE164, companyId, companyName, userEmail: email, provider, botName,
    safeHarborEnabled: config.safeHarborEnabled ?? harbor.safeHarborEnabled,
    greetingText: config.greetingText || harbor.customGreetingOverride || harbor.defaultSafeHarborGreeting,
    systemInstructions: config.systemInstructions ?? "", ownerPhoneE164: normalizePhone(config.ownerPhoneE164 ?? ""),
    forwardedFromDidE164: normalizePhone(config.forwardedFromDidE164 ?? ""),
    apiKey: config.apiKey ?? "", accountSid: config.accountSid ?? "", messagingProfileId: config.messagingProfileId ?? "", callControlAppId: config.callControlAppId ?? "",
  };
  const answer = await askGateway("/v1/telephony/config", { body, email });
  if (!answer.ok || !okSchema.safeParse(answer.body).data?.ok) return { ok: false };
  changeReceptionist(companyId, { gatewayUser: email });
  return { ok: true, didE164 };
}

export async function fetchCloudInboxEvents(companyId: string, since = 0): Promise<ReceptionistEvent[]> {
  const address = `/v1/telephony/inbox?companyId=${encodeURIComponent(companyId)}&sinceMs=${encodeURIComponent(since)}`;
  const answers = await Promise.all(possibleDeskUsers(companyId).map((email) => askGateway(address, { email })));
  return answers.flatMap((answer) => (answer.ok && inboxSchema.safeParse(answer.body).data?.events) || []);
}

/** Orders a number for a company. It costs money, so the owner has said yes before. */
export async function provisionBusinessPhoneAndSms(companyId: string, areaCode: string): Promise<{ ok: boolean; didE164?: string; message: string }> {
  const email = deskUserOf(companyId);
  const answer = await askGateway("/v1/telephony/provision", { body: { companyId, areaCode }, email });
  const { data } = provisionSchema.safeParse(answer.ok ? answer.body : null);
  if (!data) return { ok: false, message: answer.ok ? "The telephone service gave no number." : answer.error };
  changeReceptionist(companyId, { gatewayUser: email });
  return { ok: true, didE164: data.didE164, message: `The company has the number ${data.didE164}.` };
}
