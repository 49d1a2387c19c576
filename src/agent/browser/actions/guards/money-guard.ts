import { findSums, namesPrice } from "#common/guards/approvals/sums.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { pressesButton } from "./element-guards.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

export const costsMoney = "This can spend money or place an order.";

/** Money moves only with the owner's word. Where no price tells, the second look does. */
export function checkMoney(action: AgentAction, { element }: StepFacts): Objection | null {
  if (factsOfTool(action.tool)?.reach === "money") return { kind: "ask", reason: costsMoney };
  const { surroundings, button, beside } = element;
  const canPay = pressesButton(action) && surroundings.isSender && (surroundings.hasPaymentFields || namesPrice(button));
  if (!canPay) return null;
  const sums = findSums(`${beside}\n${surroundings.formText}\n${button}`);
  return { kind: "ask", reason: sums.length > 0 ? `${costsMoney} It names ${escapeOutsideText(sums.join(", "))}.` : costsMoney };
}
