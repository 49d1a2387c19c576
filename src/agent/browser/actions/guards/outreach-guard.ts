import { normalizePhone } from "#connectors/telephony/phone-number.ts";
import { checkTcpaOutreachCompliance } from "#connectors/telephony/outreach-guard.ts";
import { parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { serviceCallIn } from "./service-call.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** Without words, nobody is written to: such a call only looks something up. */
const messageField = /^(?:text|body|message|content|sms)$/i;
const recipientField = /^(?:to|recipients?|phones?|phone_?numbers?|numbers?|msisdn|destination)$/i;

/** Whoever has answered STOP gets no more texts, whichever service sends them, and nobody writes to many at once. */
export function checkOutreach(action: AgentAction, { companyId, ownersWords }: StepFacts): Objection | null {
  const call = serviceCallIn(action);
  if (!call?.provider) return null;
  const recipients = Object.entries(call.payload).flatMap(([name, value]) => (recipientField.test(name) ? [value].flat() : [])).flatMap((value) => parameterText(value).split(/[,;]/)).map(normalizePhone).filter(Boolean);
  if (recipients.length === 0 || !Object.keys(call.payload).some((name) => messageField.test(name))) return null;
  const decision = checkTcpaOutreachCompliance({
    companyId, recipients, rawPromptOrNotes: `${ownersWords}\n${parameterText(call.payload)}`,
    // None of it is the model's to say, and the owner is asked about the text itself.
    isInbound: false, isOwnerCommand: false, isOutboundAiCall: false, hasPriorExpressConsent: false, isMarketingSms: false, hasWrittenMarketingOptIn: false,
  });
  return decision.allowed ? null : { kind: "refuse", text: decision.reason };
}
