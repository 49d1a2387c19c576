import { expect, it } from "vitest";
import { checkMandatoryApprovalLock } from "./mandatory-approval-lock.ts";
import { checkMutationVoiceApproval } from "./mutation-approval.ts";
import { isPlaceholderEmail } from "./placeholder-email.ts";
import { buildVerificationInputHints, type SegmentedCodeGroup } from "./verification-hints.ts";

it.each([
  ["", undefined],
  ["Click #12 PLACE\u00a0ORDER now", "place order"],
  ["Submit payroll", "submit payroll"],
  ["Ｐlа\u00adce your\u200border", "place your order"],
  ["Marketplace orders", undefined],
  ["Confirm seller", undefined],
  ["Incomplete purchases", undefined],
])('the last step "%s" is locked by %s', (stepText, matchedTrigger) => {
  const decision = checkMandatoryApprovalLock(stepText);
  expect(decision.blocked ? decision.matchedTrigger : undefined).toBe(matchedTrigger);
});

it.each([
  ["Edit invoice", "", undefined],
  ["De\u200bletе client", "", "Delete client"],
  ["Pay now", "wait until Ana has approved it", "Pay now"],
  ["Delete client", "yes delete it", undefined],
  ["Delete client", "sure, do it", "Delete client"],
  ["Delete client", "no, don’t ever delete it", "Delete client"],
  ["Delete", "I do not approve", "Delete"],
  ["Pay now", "I approve. Don't wait for Ana", undefined],
  ["Pay now", "the approval list", "Pay now"],
  ["Send invoice", "send invoice now", undefined],
  ["Void invoice", "send invoice now", "Void invoice"],
  ["Void invoice", "Confirm the appointment with Bob", "Void invoice"],
  ["Refund payment", "Yes, I confirm the refund", undefined],
])('"%s" after "%s" waits: %s', (button, words, phrase) => {
  const approval = checkMutationVoiceApproval(button, words);
  expect(approval.requiresVoiceApproval ? approval.matchedMutationPattern : undefined).toBe(phrase);
});

it.each([
  ["Ana@mail.example.com", [], true],
  ["ana@shop.invalid", [], true],
  ["@example.com", [], false],
  ["ana@shop.test", ["", "e.g. Ana@shop.test"], true],
  ["ana@shop.test", ["shop.test"], false],
  ["", ["anything"], false],
])("%s with placeholders %j is one: %s", (address, further, isPlaceholder) => {
  expect(isPlaceholderEmail(address, further)).toBe(isPlaceholder);
});

it("tells how codes are typed and where e-mail comes first", () => {
  const group = (change: Partial<SegmentedCodeGroup>): SegmentedCodeGroup =>
    ({ slotCount: 6, firstVyraId: "4", lastVyraId: "9", filledCount: 0, currentPattern: "______", ...change });
  const hintsOf = (url: string, bodyText: string, ...segmentedGroups: SegmentedCodeGroup[]) =>
    buildVerificationInputHints({ url, title: "Sign in", bodyText, segmentedGroups });

  expect(hintsOf("https://a.test/", "Welcome", group({ slotCount: 3 }), group({ slotCount: 11 }))).toBe("");
  expect(hintsOf("https://a.test/", "", group({}))).toMatch(/6-BOX .*\(#4\.\.#9 \| filled: 0\/6.* After filling all boxes in ONE call, click Continue \/ Verify/);
  expect(hintsOf("https://a.test/login/device", "", group({ lastVyraId: "" }))).toMatch(/\(#4 \|.*click Continue and then Authorize!$/);
  expect(hintsOf("https://a.test/login/device", "Authorize Tea Shop")).toMatch(/^\[🔑 OAUTH/u);
  const byEmail = hintsOf("https://a.test/", "Verify it’s you. Send a code to your email", group({}));
  expect(byEmail.split("\n")).toEqual([expect.stringMatching(/^\[🔢/u), expect.stringMatching(/^\[📧/u)]);
});
