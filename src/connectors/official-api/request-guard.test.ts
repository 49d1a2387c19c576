/*
 * Runs the request guard over a table of requests, each paired with words that its refusal must
 * contain, or with undefined where the request must pass. The confirmed payout to a loopback
 * address shows that the owner's yes lifts the money lock but not the address check.
 */
import { expect, it } from "vitest";
import { checkDisbursementAndSsrfGuard, type OfficialApiGuardRequest } from "./request-guard.ts";

it.each<[OfficialApiGuardRequest, string | undefined]>([
  [{ provider: "gusto", endpoint: "/v1/payrolls/7/submit" }, "Financial Human-Lock"],
  [{ provider: "stripe", action: "createRefund" }, "Financial Human-Lock"],
  [{ provider: "bank", payload: { kind: "pay_out" } }, "Financial Human-Lock"],
  [{ provider: "books", endpoint: "PayInvoice /invoices/{id}/pay" }, "Financial Human-Lock"],
  [{ provider: "code", action: "create_issue", payload: { title: "Payments fail at the checkout" } }, undefined],
  [{ provider: "bank", action: "create_payout", endpoint: "http://127.0.0.1:80/", confirmedByHuman: true }, "SSRF Security Guard"],
  [{ provider: "bank", action: "create_payout", confirmedByHuman: true }, undefined],
  [{ provider: "home_assistant", endpoint: "http://127.0.0.1:8123/" }, undefined],
  [{ provider: "tea", action: "remind_of_unpaid", payload: { text: "You still have to pay outstanding bills" } }, undefined],
])("%j meets the %s", (request, guard) => {
  const answer = checkDisbursementAndSsrfGuard(request);
  // In a row without a guard `guard && …` stays undefined, so an unexpected block fails the test.
  expect(answer.blocked ? answer.reason : undefined).toEqual(guard && expect.stringContaining(guard));
});
