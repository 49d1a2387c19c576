import { parseWebAddress, siteNamed } from "#common/net/address.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { pressesButton } from "../press/press-of-step.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

const payrollSites = [
  "gusto.com", "adp.com", "paychex.com", "paylocity.com", "paycom.com", "paycor.com", "onpay.com", "payroll.intuit.com", "rippling.com", "justworks.com",
];
/** "/app/payroll/run", "/v1/payouts", "/run-payroll" */
const payrollPath = /(?<![a-z])(?:payrolls?|payouts?|pay_?checks?|payslips?)(?![a-z])/i;

export const payrollWaits = "Payroll and payouts always wait for you: Settings, Business.";

/** Whether what is sent there can pay the owner's people. */
export function isPayrollAddress(url: string): boolean {
  const site = `.${siteNamed(url)}`;
  return payrollSites.some((known) => site.endsWith(`.${known}`)) || payrollPath.test(parseWebAddress(url)?.pathname ?? "");
}

/** Where the page can't be held, nobody sees what a button sends. */
export function checkPayroll(action: AgentAction, { asksAboutPayroll, holdsSending, element, currentUrl }: StepFacts): Objection | null {
  const canPay = asksAboutPayroll && !holdsSending && pressesButton(action) && element.use !== "link" && isPayrollAddress(currentUrl);
  return canPay ? { kind: "ask", reason: payrollWaits } : null;
}
