import { asRead } from "../../text/as-read.ts";
import type { BlockDecision } from "../block-decision.ts";

/**
 * What the last button of a payment, filing, trade, bet or purchase says; the first in the list wins. Words that also
 * begin one, such as "Run payroll" or "Buy tickets", would keep the agent from getting everything ready.
 */
const triggers = [
  "submit payroll", "approve payroll", "file taxes", "file tax return", "submit tax return", "transmit return",
  "confirm transfer", "submit transfer", "send transfer", "send wire", "submit wire", "send money now", "send payment now",
  "confirm payment", "submit payment", "authorize payment", "confirm withdrawal",
  "place trade", "confirm trade", "submit trade", "execute trade", "confirm swap", "confirm buy", "confirm sell",
  "place bet", "place wager", "confirm bet", "confirm wager",
  "place order", "place your order", "place my order", "submit order", "confirm order", "confirm and pay",
  "complete purchase", "complete your purchase", "confirm purchase", "complete checkout",
];
/** Whole words: "Marketplace orders", "Incomplete purchases" and "Confirm seller" pay nothing. */
const patterns = triggers.map((trigger) => {
  return { trigger, pattern: new RegExp(`(?<![\\p{L}\\p{N}])${trigger.replaceAll(" ", "[^\\p{L}\\p{N}]*")}s?(?!\\p{L})`, "u") };
});

/** A human takes the last step of anything that moves money, whatever the site. */
export function checkMandatoryApprovalLock(stepText: string): BlockDecision<{ matchedTrigger: string }> {
  const words = asRead(stepText).toLowerCase();
  const matchedTrigger = patterns.find(({ pattern }) => pattern.test(words))?.trigger;
  if (!matchedTrigger) return { blocked: false };
  const reason = `MANDATORY HUMAN APPROVAL LOCK: Autonomous execution of "${matchedTrigger}" is strictly blocked across all accounting, payroll, banking, brokerage/crypto trading, wagering, and ticket checkout portals. Vyra Bot has staged the screen up to final review—a human must personally click the final execution button.`;
  return { blocked: true, matchedTrigger, reason };
}
