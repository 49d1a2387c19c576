/*
 * Builds the dial codes and instructions with which an owner forwards calls to the receptionist's
 * number. The number is normalized first, and the codes and the summary are then put together from
 * that one form.
 */
import { normalizePhone } from "./phone-number.ts";

const exampleNumber = "+19185550199";

export interface CallForwardingGuide {
  receptionistDidE164: string;
  digitsOnly: string;
  attTmobileConditionalCode: string;
  verizonConditionalCode: string;
  unconditionalCode: string;
  disableCode: string;
  summaryText: string;
}

/** How the owner sends calls of his own number to the receptionist, without giving the number away. */
export function getZeroPortingCallForwardingGuide(receptionistNumber: string, forwardedFrom = ""): CallForwardingGuide {
  // Without a usable number the guide is still complete, but shows the example number.
  const number = normalizePhone(receptionistNumber) || exampleNumber;
  // "+19185550199" becomes "9185550199". The AT&T code puts the 1 back, "**004*19185550199#",
  // while the Verizon code goes without it, "*719185550199".
  const digits = number.replace(/^\+1/, "").replace(/\D/g, "");
  const [att, verizon, always] = [`**004*1${digits}#`, `*71${digits}`, `*72${digits}`];
  // Used in the summary's first line only, and left out there when empty.
  const from = normalizePhone(forwardedFrom);
  const lines = [
    `Target 24/7 AI Receptionist DID: ${number}${from ? ` (Forwarded from ${from})` : ""}`,
    `Verizon Conditional Forward (Missed / Busy Only): Dial ${verizon}`,
    `AT&T / T-Mobile Conditional Forward (Missed / Busy Only): Dial ${att}`,
    `All-Carriers Unconditional 24/7 Forward: Dial ${always}`,
    `Google Voice: Open https://voice.google.com/settings → Calls → Linked Numbers → Add ${number}`,
    `OpenPhone (Quo): Phone Number Settings → Call Flow → Unanswered / After-Hours → Forward to ${number}`,
    `RingCentral: Admin Portal → Users → Call Handling & Forwarding → Unanswered Calls → Forward to ${number}`,
  ];
  return {
    receptionistDidE164: number, digitsOnly: digits, attTmobileConditionalCode: att, verizonConditionalCode: verizon, unconditionalCode: always,
    disableCode: "*73 (Verizon) or ##004# (AT&T / T-Mobile)", summaryText: lines.map((line) => `• ${line}`).join("\n"),
  };
}
