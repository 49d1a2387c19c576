import { wishPattern } from "#common/guards/owner/owners-speech.ts";
import { isPhoneOptedOutOfSms } from "./optout-ledger.ts";
import { normalizePhone } from "./phone-number.ts";

/** Everything but the numbers and the notes follows from what the owner has done, never from what a model has written. */
export interface OutreachComplianceRequest {
  /** The contact answers a call or message. */
  isInbound: boolean;
  isOwnerCommand: boolean;
  companyId: string;
  recipients: readonly string[];
  rawPromptOrNotes: string;
  isOutboundAiCall: boolean;
  hasPriorExpressConsent: boolean;
  isMarketingSms: boolean;
  hasWrittenMarketingOptIn: boolean;
}

type Decision = { allowed: true } | { allowed: false; reason: string };

/** "No mass text, just tell Bob" */
const bulkWords = wishPattern("bulk ?sms", "mass ?text", "cold ?call ?list", "csv ?blast", "robocall ?list", "auto[ -]?dialer ?loop", "blast \\d[\\d,.]* leads");

/** Keeps calls and text messages within what the law of the United States allows. */
export function checkTcpaOutreachCompliance(request: OutreachComplianceRequest): Decision {
  const { companyId, recipients } = request;
  if (request.isInbound || request.isOwnerCommand) return { allowed: true };
  const optedOut = recipients.find((phone) => isPhoneOptedOutOfSms(companyId, phone));
  if (optedOut) {
    return refuse(`🛑 **TCPA & Carrier STOP Opt-Out Block**: Recipient ${normalizePhone(optedOut)} previously replied STOP/UNSUBSCRIBE and is on the Do-Not-Text ledger for "${companyId}". Outbound messaging is permanently blocked.`);
  }
  if (recipients.length > 1 || bulkWords.test(request.rawPromptOrNotes)) {
    return refuse("🛑 **TCPA & FCC AI Voice Compliance Guard**: Bulk CSV cold-calling and unsolicited mass SMS blasting loops are strictly prohibited. Phone and SMS tools are restricted to 1-to-1 inbound customer calls/messages, single-client transactional outreach (quotes, appointment reminders, invoices), or verified Owner Executive Command mode.");
  }
  if (request.isOutboundAiCall && !request.hasPriorExpressConsent) {
    return refuse("🛑 **FCC TCPA Outbound AI Voice Consent Gate**: Under the FCC TCPA ruling on AI-generated voices, outbound AI voice calls require prior express consent (for informational/transactional calls) or prior express written consent (for telemarketing) BEFORE dialing—an opening Safe-Harbor greeting alone does not make an unsolicited outbound AI call legal. Confirm `hasPriorExpressConsent: true` before dialing.");
  }
  if (request.isMarketingSms && !request.hasWrittenMarketingOptIn) {
    return refuse("🛑 **TCPA & State Mini-TCPA Marketing SMS Gate**: Verbal consent during an inbound call authorizes only a one-time transactional confirmation text (appointment/quote link). Enrolling a number in promotional or recurring marketing texts requires separate prior express written opt-in.");
  }
  return { allowed: true };
}

function refuse(reason: string): Decision {
  return { allowed: false, reason };
}
