import { z } from "zod";
import { pause } from "#common/pause.ts";
import { toPageScript, type PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import { readMailPage } from "./mail-page-script.ts";

const foundSchema = z.object({
  found: z.boolean().catch(false), clicked: z.boolean().catch(false), ageMinutes: z.number().catch(1), code: z.string().nullable().catch(null), link: z.string().nullable().catch(null),
});

export interface InboxVerification {
  ok: boolean;
  senderDomain: string;
  receivedMinutesAgo?: number;
  otpCode?: string | null;
  verificationUrl?: string | null;
  message: string;
}

const openingMs = 1400;

/** Finds what a provider has sent to prove an address, in the company's open inbox. */
export async function autoVerifyCompanyInbox(
  expectedSender: string, runScript: (script: string) => Promise<unknown>, openAddress?: (url: string) => Promise<unknown>, maxAgeMinutes = 10,
): Promise<InboxVerification> {
  const senderDomain = expectedSender.trim().toLowerCase().replace(/^https?:\/\//, "").replace(/^[^/]*@/, "").replace(/^www\./, "").split("/")[0] ?? "";
  if (!senderDomain) {
    return { ok: false, senderDomain: "", message: "Scoped Inbox Verifier requires an expected senderDomain (such as telnyx.com, twilio.com, openphone.com, getjobber.com or stripe.com)." };
  }
  const read = async () => {
    const answer = (await runScript(toPageScript(readMailPage, [senderDomain, maxAgeMinutes])).catch(() => null)) as PageScriptAnswer | null;
    return answer?.ok ? foundSchema.safeParse(answer.value).data : undefined;
  };
  let result = await read();
  if (!result?.link && !result?.code) {
    if (result?.clicked) await pause(openingMs);
    result = await read();
  }
  const receivedMinutesAgo = result?.ageMinutes ?? 1;
  const otpCode = result?.code ?? null;
  const link = result?.link ?? null;
  // Anybody can write the provider's name into an address: its host counts.
  if (link && openAddress && isHostOf(link, senderDomain)) {
    await openAddress(link);
    return {
      ok: true, senderDomain, receivedMinutesAgo, otpCode, verificationUrl: link,
      message: `Scoped Inbox Auto-Verifier found and opened verification link from @${senderDomain} (received ${receivedMinutesAgo}m ago): ${link}`,
    };
  }
  if (otpCode) {
    return {
      ok: true, senderDomain, receivedMinutesAgo, otpCode, verificationUrl: null,
      message: `Scoped Inbox Auto-Verifier extracted 6-digit verification code [${otpCode}] from @${senderDomain} (received ${receivedMinutesAgo}m ago).`,
    };
  }
  return {
    ok: false, senderDomain,
    message: `No verification email from @${senderDomain} found within the last ${maxAgeMinutes} minutes yet. Ensure the company inbox tab is open or wait 10 seconds and retry.`,
  };
}

function isHostOf(address: string, domain: string): boolean {
  const host = URL.parse(address)?.hostname.toLowerCase() ?? "";
  return host === domain || host.endsWith(`.${domain}`);
}
