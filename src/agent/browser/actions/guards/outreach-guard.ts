import { isRecord } from "#common/is-record.ts";
import { normalizePhone } from "#connectors/telephony/phone-number.ts";
import { checkTcpaOutreachCompliance } from "#connectors/telephony/outreach-guard.ts";
import { parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { serviceCallIn } from "./service-call.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** Without words, nobody is written to: such a call only looks something up. */
const messageField = /^(?:text|body|message|content|sms)$/i;
const recipientField = /^(?:to|(?:to|recipient)_?(?:phone|number)|recipients?|msisdn|destinations?|dst)$/i;
/** Further in, it may be the number of anybody whom the message is about. */
const phoneField = /^(?:phones?|phone_?numbers?|numbers?)$/i;

/** Whoever has answered STOP gets no more texts, whichever service sends them, and nobody writes to many at once. */
export function checkOutreach(action: AgentAction, { companyId, ownersWords }: StepFacts): Objection | null {
  const { provider, payload } = serviceCallIn(action);
  if (!provider) return null;
  const addressed = [...valuesOf(payload, recipientField), ...Object.entries(payload).flatMap(([name, value]) => (phoneField.test(name) ? [value] : []))];
  const recipients = [...new Set(addressed.flatMap(textsIn).flatMap((text) => text.split(/[,;]/)).map(normalizePhone).filter(Boolean))];
  if (recipients.length === 0 || valuesOf(payload, messageField).length === 0) return null;
  const decision = checkTcpaOutreachCompliance({
    companyId, recipients, rawPromptOrNotes: `${ownersWords}\n${parameterText(payload)}`,
    // None of it is the model's to say, and the owner is asked about the text itself.
    isInbound: false, isOwnerCommand: false, isOutboundAiCall: false, hasPriorExpressConsent: false, isMarketingSms: false, hasWrittenMarketingOptIn: false,
  });
  return decision.allowed ? null : { kind: "refuse", text: decision.reason };
}

/** Also within each message, where a service takes several at once. */
function valuesOf(value: unknown, name: RegExp): unknown[] {
  if (Array.isArray(value)) return value.flatMap((entry) => valuesOf(entry, name));
  return isRecord(value) ? Object.entries(value).flatMap(([field, within]) => (name.test(field) ? [within] : valuesOf(within, name))) : [];
}

function textsIn(value: unknown): string[] {
  return typeof value === "object" && value !== null ? Object.values(value).flatMap(textsIn) : [parameterText(value)];
}
