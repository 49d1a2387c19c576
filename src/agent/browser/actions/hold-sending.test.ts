// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { settleQuestions } from "#conversation/limits/settled-questions.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { sendingTo } from "./guards/leak-guard.ts";
import { noElement } from "./guards/step-facts.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { runWithoutSending } from "./hold-sending.ts";
import type { PressedElement } from "./read-pressed.ts";
import type { ToolStep } from "./tool-step.ts";

it.each<[StepFacts["errand"], PressedElement["use"], string, boolean]>([
  ["look", "form", "", true], ["look", "form", "http://register.test/companies/44", false], ["look", "search", "", false],
  // A search tells no site who the owner is, whatever else he wants done.
  ["change", "search", "", false],
])("who wants to %s, and presses the button of a %s: %j", async (errand, use, allowedForm, isAsked) => {
  const asked: string[] = [];
  let [isHeld, mayPass] = [false, false];
  let sendings = 1;
  setShellBridge({
    pageHoldSending: async (hold: { isHeld: boolean }) => void ([isHeld, mayPass] = [hold.isHeld, false]),
    pageNextSending: async () => (isHeld && !mayPass && sendings-- > 0 ? { host: "register.test", path: "/companies/45" } : null),
    pageAnswerSending: async ({ isAllowed }: { isAllowed: boolean }) => void (mayPass = isAllowed),
  } as unknown as ShellBridge);
  const sessionId = `${errand} ${use} ${allowedForm}`;
  if (allowedForm) settleQuestions(sessionId, [sendingTo(allowedForm)]);
  const agent = {
    viewMode: "compact", getActiveWebview: () => ({ getWebContentsId: () => 1 }), forgetVisibleText() {}, waitForNetworkAndDomIdle: async () => {}, readPageSnapshot: async () => "", refreshPageFacts: async () => "",
    requestMandatoryApproval: async (_: unknown, text: string) => asked.push(text) > 0,
  } as unknown as DockedBrowserAgent;
  const step = { agent, action: { tool: "click", target: "#1" }, task: { sessionId }, signal: new AbortController().signal } as unknown as ToolStep;
  const facts = { errand, holdsSending: true, element: { ...noElement, use, button: "Go" }, currentUrl: "http://register.test/", currentTitle: "Register", isOwnersSite: () => false } as Partial<StepFacts> as StepFacts;
  let wasHeld = false;
  await runWithoutSending(step, facts, async () => {
    wasHeld = isHeld;
    return "done";
  });
  expect([wasHeld, isHeld]).toEqual([true, false]);
  expect(asked.length > 0).toBe(isAsked);
});
