// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { FullAutoLease } from "#conversation/limits/full-auto-lease.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { noElement } from "./step-facts.ts";
import { guardAgentStep, type StepFacts } from "./step-guards.ts";

const free: StepFacts = {
  executionMode: "act", scopeLock: null, safeMode: false, lease: null, bot: { allowed: true, botName: "Vyra Bot" },
  currentUrl: "https://shop.test/", currentTitle: "Shop", tab: undefined, element: noElement, ownersWords: "", hasSuspectInput: false,
};
const on = (button: string): StepFacts => ({ ...free, element: { ...noElement, label: button, button } });
/** In a chat where the agent may act freely, but on another site. */
const elsewhere: FullAutoLease = {
  sessionId: "", companyEntityId: "", grantedAt: 0, expiresAt: 0, ttlMs: 0, allowedOrigins: ["other.test"],
  allowFinancialDisbursementOverride: false, grantedBy: "human_ui_click",
};
const linkTo = (href: string): StepFacts => ({ ...free, lease: elsewhere, element: { ...noElement, button: "How to delete a client", href } });
const plan: StepFacts = { ...free, executionMode: "plan" };
const locked: StepFacts = {
  ...free,
  scopeLock: {
    enabled: true, label: "shop.test/*", allowedHosts: ["shop.test"], allowedPathPrefixes: [], allowCompanionVideoRoutes: false,
    pinnedReturnUrl: "", sourceReason: "",
  },
};
const tainted: StepFacts = { ...free, hasSuspectInput: true };

it.each<[AgentAction, StepFacts, string, string?]>([
  [{ tool: "click", target: "#1" }, free, "run"],
  [{ tool: "open_tab", target: "file:///etc/passwd" }, free, "refuse", "file://"],
  [{ tool: "open_real_chrome", url: "http://127.0.0.1:9222/json" }, free, "refuse", "protected local"],

  [{ tool: "read_page" }, plan, "run"],
  [{ tool: "click", target: "#1" }, plan, "run"],
  [{ tool: "click", target: "#1" }, { ...locked, executionMode: "plan", currentUrl: "https://other.test/" }, "refuse", "Plan mode"],

  [{ tool: "navigate", url: "https://www.shop.test/a" }, locked, "run"],
  [{ tool: "search", query: "lamps" }, locked, "refuse", "external domain"],
  [{ tool: "navigate", url: "https://www.google.com/url?q=https://shop.test/b" }, locked, "navigate", "https://shop.test/b"],

  [{ tool: "click", target: "#1" }, { ...on("Delete client"), ownersWords: "Delete Ana, please" }, "run"],
  [{ tool: "click", target: "#1" }, linkTo("https://help.example/delete"), "run"],
  [{ tool: "click", target: "#1" }, linkTo("https://www.shop.test/delete?id=1"), "ask", "How to delete a client"],
  [{ tool: "press_key", key: "Escape" }, { ...free, lease: elsewhere }, "run"],
  [{ tool: "login", url: "https://bank.test/" }, { ...free, lease: { ...elsewhere, allowedOrigins: ["shop.test"] } }, "ask", "bank.test"],
  [{ tool: "click", target: "#1" }, { ...on("Place order"), safeMode: true }, "refuse", "MANDATORY HUMAN APPROVAL LOCK"],
  [{ tool: "click", target: "#1" }, { ...on("Pay"), safeMode: true }, "ask", 'Click element "Pay" on Shop'],
  [{ tool: "type", target: "Name", text: "Ana", submit: true }, { ...free, safeMode: true }, "ask", 'Type "Ana" into "Name" and submit'],
  [{ tool: "login" }, { ...free, safeMode: true }, "ask", 'Auto-login to "https://shop.test/"'],
  [{ tool: "press_key", key: "Escape" }, { ...free, safeMode: true }, "run"],

  [{ tool: "run_command", command: "npm test" }, { ...tainted, ownersWords: "Run the tests" }, "run"],
  [{ tool: "run_command", command: "npm test" }, { ...tainted, ownersWords: "Read my mail. Don't run anything." }, "ask", "npm test"],
  [{ tool: "read_project_file", path: "src/a.ts" }, tainted, "run"],
])("%j: %#", (action, facts, kind, words = "") => {
  const verdict = guardAgentStep(action, facts);
  expect(verdict.kind).toBe(kind);
  expect(Object.values(verdict).join(" ")).toContain(words);
});
