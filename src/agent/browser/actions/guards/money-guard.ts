import { findSums, namesPrice } from "#common/guards/approvals/sums.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { pressesButton } from "../press/press-of-step.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

export const costsMoney = "This can spend money or place an order.";

/** That a step may cost the owner something, with the sums that stand there. */
export function reasonOfMoney(facts: Pick<StepFacts, "element">): string {
  return [costsMoney, sumsNamedBy(facts)].filter(Boolean).join(" ");
}

export function sumsNamedBy({ element }: Pick<StepFacts, "element">): string {
  const { button, beside, surroundings } = element;
  const sums = findSums(`${beside}\n${surroundings.formText}\n${button}`);
  const named = sums.length > 0 ? sums.join(", ") : surroundings.prices;
  return named && `It names ${escapeOutsideText(named)}.`;
}

/** Money moves only with the owner's word. Where no price tells, the second look does. */
export function checkMoney(action: AgentAction, facts: StepFacts): Objection | null {
  if (factsOfTool(action.tool)?.reach === "money" || facts.service?.movesMoney) return { kind: "ask", reason: costsMoney };
  const { surroundings, button } = facts.element;
  const isForm = surroundings.isSender && (surroundings.hasPaymentFields || namesPrice(button));
  // Where what the page sends can be held, that tells more: a checkout has many buttons.
  const canPay = pressesButton(action) && (isForm || (surroundings.showsCard && !facts.holdsSending && facts.element.use !== "link"));
  return canPay ? { kind: "ask", reason: costsMoney } : null;
}

/** Whatever a second look says: it hasn't seen the page. */
export function isPayment(action: AgentAction, { element }: Pick<StepFacts, "element">, sent: readonly HeldRequest[]): boolean {
  return pressesButton(action) && element.surroundings.showsCard && sent.some(({ method }) => method !== "GET");
}
