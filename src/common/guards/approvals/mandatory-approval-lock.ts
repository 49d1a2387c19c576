import { asRead } from "../../text/as-read.ts";
import type { BlockDecision } from "../block-decision.ts";

/**
 * What the last button of a payment, filing, trade, bet or purchase says; the first in the list wins. Words that also
 * begin one, such as "Run payroll" or "Buy tickets", would keep the agent from getting everything ready.
 */
const triggers = [
  "submit payroll", "approve payroll", "file taxes", "file tax return", "submit tax return", "file vat return", "submit vat return", "transmit return",
  "confirm transfer", "submit transfer", "send transfer", "send wire", "submit wire", "send money now", "send payment now",
  "authorize transfer", "approve transfer", "confirm withdrawal",
  "confirm payment", "submit payment", "authorize payment", "approve payment", "complete payment",
  "place trade", "confirm trade", "submit trade", "execute trade", "confirm swap", "confirm buy", "confirm sell",
  "place bet", "place wager", "confirm bet", "confirm wager", "confirm bid",
  "place order", "submit order", "confirm order", "complete order", "confirm and pay",
  "complete purchase", "confirm purchase", "complete checkout",
  // What European law has such a button say.
  "order with obligation to pay", "zahlungspflichtig bestellen", "kostenpflichtig bestellen", "avec obligation de paiement",
  "con obligación de pago", "con obbligo di pagamento", "met betalingsverplichting",
];
/** "Place your order", "Confirm wire transfer", "Submit 2 payments". Not "a": "Place an order" only begins one. */
const between = "[^\\p{L}]*(?:(?:your|my|our|the|this|these|all|buy|sell|limit|market|stop|bank|wire|tax)[^\\p{L}]*){0,2}";
/** Whole words: "Marketplace orders", "Incomplete purchases" and "Confirm seller" pay nothing. */
const patterns = triggers.map((trigger) => {
  return { trigger, pattern: new RegExp(`(?<![\\p{L}\\p{N}])${trigger.replaceAll(" ", between)}s?(?!\\p{L})`, "u") };
});

/** A human takes the last step of anything that moves money, whatever the site. */
export function checkMandatoryApprovalLock(stepText: string): BlockDecision<{ matchedTrigger: string }> {
  const words = asRead(stepText).toLowerCase().replaceAll("&", " and ").replaceAll("authoris", "authoriz");
  const matchedTrigger = patterns.find(({ pattern }) => pattern.test(words))?.trigger;
  if (!matchedTrigger) return { blocked: false };
  const reason = `MANDATORY HUMAN APPROVAL LOCK: Autonomous execution of "${matchedTrigger}" is strictly blocked across all accounting, payroll, banking, brokerage/crypto trading, wagering, and ticket checkout portals. Vyra Bot has staged the screen up to final review—a human must personally click the final execution button.`;
  return { blocked: true, matchedTrigger, reason };
}
