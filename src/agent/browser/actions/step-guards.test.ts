import { expect, it } from "vitest";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { guardAgentStep, type StepFacts } from "./step-guards.ts";

const free: StepFacts = {
  executionMode: "act", scopeLock: null, safeMode: false, currentUrl: "https://shop.test/", currentTitle: "Shop", targetLabel: "",
  ownersWords: "",
};
const plan: StepFacts = { ...free, executionMode: "plan" };
const safe: StepFacts = { ...free, safeMode: true };
const locked: StepFacts = {
  ...free,
  scopeLock: {
    enabled: true, label: "shop.test/*", allowedHosts: ["shop.test"], allowedPathPrefixes: [], allowCompanionVideoRoutes: false,
    pinnedReturnUrl: "", sourceReason: "",
  },
};

it.each<[AgentAction, StepFacts, string, string?]>([
  [{ tool: "click", target: "#1" }, free, "run"],
  [{ tool: "navigate", url: "http://169.254.169.254/" }, free, "refuse", "metadata"],
  [{ tool: "open_tab", target: "file:///etc/passwd" }, free, "refuse", "file://"],

  [{ tool: "read_page" }, plan, "run"],
  [{ tool: "click", target: "#1" }, plan, "run"],
  [{ tool: "click", target: "#1" }, { ...locked, executionMode: "plan", currentUrl: "https://other.test/" }, "refuse", "Plan mode"],
  [{ tool: "type", target: "#1", text: "a" }, plan, "refuse", "Plan mode"],
  [{ tool: "run_local_script" }, plan, "refuse", "Plan mode"],

  [{ tool: "navigate", url: "https://www.shop.test/a" }, locked, "run"],
  [{ tool: "navigate", url: "https://other.test/" }, locked, "refuse", 'external domain "other.test"'],
  [{ tool: "search", query: "lamps" }, locked, "refuse", "external domain"],
  [{ tool: "navigate", url: "https://www.google.com/url?q=https://shop.test/b" }, locked, "navigate", "https://shop.test/b"],

  [{ tool: "click", target: "#1" }, { ...free, targetLabel: "Place order" }, "refuse", "MANDATORY HUMAN APPROVAL LOCK"],
  [{ tool: "click", target: "#1" }, { ...free, targetLabel: "Delete client" }, "ask", "confirmation button"],
  [{ tool: "click", target: "#1" }, { ...free, targetLabel: "Delete client", ownersWords: "Delete Ana, please" }, "run"],
  [{ tool: "type", target: "API key", text: "your-api-key" }, free, "refuse", "placeholder"],

  [{ tool: "click", target: "#1" }, { ...safe, targetLabel: "Pay" }, "ask", 'Click element "#1 Pay" on Shop'],
  [{ tool: "type", target: "Name", text: "Ana", submit: true }, safe, "ask", 'Type "Ana" into "Name" and submit'],
  [{ tool: "login" }, safe, "ask", 'Auto-login to "https://shop.test/"'],
  [{ tool: "press_key", key: "Enter" }, safe, "ask", "Press Enter on Shop"],
  [{ tool: "press_key", key: "Escape" }, safe, "run"],
])("%j: %#", (action, facts, kind, words = "") => {
  const verdict = guardAgentStep(action, facts);
  expect(verdict.kind).toBe(kind);
  expect(JSON.stringify(Object.values(verdict).join(" "))).toContain(JSON.stringify(words).slice(1, -1));
});
