// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { buildHiveIntelligenceBlock } from "#knowledge/addons/addon-intelligence.ts";
import { draftAddonCandidatePlaybook, publishPendingAddonCandidate } from "#knowledge/hive/addon-candidate.ts";
import { publishVerifiedPlaybook } from "#knowledge/hive/hive-publish.ts";
import { stageSelfHealedStepRepair, stageSelfHealedTrigger } from "#knowledge/playbooks/playbook-healing.ts";
import { findVerifiedHiveWorkflow } from "#knowledge/playbooks/playbook-lookup.ts";
import { markRoutePlaybooksFailed } from "#knowledge/playbooks/playbook-outcomes.ts";
import type { SitePlaybook } from "#knowledge/playbooks/playbook-types.ts";
import { areRouteStepsKept, promoteRouteCandidate, recordRouteCandidateStep } from "#knowledge/playbooks/route-candidates.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { equipPage } from "../snapshot/page-scripts/equip-page.ts";
import { followDemonstrations } from "./follow-demonstrations.ts";
import { findOwnersTarget } from "./owners-target.ts";
import { noteRepairedClick } from "./step-repairs.ts";

vi.mock("#knowledge/addons/addon-intelligence.ts", { spy: true });
vi.mock("#knowledge/hive/addon-candidate.ts", { spy: true });
vi.mock("#knowledge/hive/hive-publish.ts", { spy: true });
vi.mock("#knowledge/playbooks/playbook-healing.ts", { spy: true });
vi.mock("#knowledge/playbooks/playbook-lookup.ts", { spy: true });
vi.mock("#knowledge/playbooks/playbook-outcomes.ts", { spy: true });
vi.mock("#knowledge/playbooks/route-candidates.ts", { spy: true });

const playbook: SitePlaybook = {
  playbookHash: "h", domain: "shop.test", urlPathPattern: "/tea", intentCategory: "route:/tea", intentSummary: "Buy tea",
  stepsJson: [{ action: "type", exactText: "Search" }, { action: "click", exactText: "Export" }],
  status: "verified", successCount: 1, failCount: 0, routeFamilyPattern: "/tea", localOnly: false, verificationAssertion: {},
  updatedAt: "2026-01-01T00:00:00.000Z", source: "local",
};
const url = "https://www.shop.test/tea";
let agent = createDockedBrowserAgent();

beforeEach(() => {
  vi.resetAllMocks();
  localStorage.clear();
  agent = createDockedBrowserAgent();
  agent.currentUrl = url;
});

it.each([
  [{ action: "click", label: "Add to cart" }, "Add to cart", 'Human demonstrated: click "Add to cart"'],
  [{ action: "type", label: "Search -> {{USER_INPUT}}" }, "Search", 'Human demonstrated: type {{user_input}} into "Search"'],
  [{ action: "click", label: "Design inspiration" }, "Design inspiration", expect.anything()],
  [{ action: "click", label: "Next", pageTitle: "Sign in · Shop" }],
  [{ action: "click", label: "Next", url: "https://shop.test/sign-in" }],
  [{ action: "type", label: "Code", cssSelector: 'input[name="user_otp"]' }],
  [{ action: "click", label: "Confirm youre human" }],
  [{ action: "click", label: "Accept cookies" }],
  [{ action: "click", label: "Next", url: "about:blank" }],
] as const)("of the owner's step %j it learns %j", (step, exactText?: string, description?: unknown) => {
  agent.recordUserDemonstratedStep(step);
  const learned = vi.mocked(recordRouteCandidateStep).mock.calls.map(([{ exactText: text, description: words }]) => [text, words]);
  expect(learned).toEqual(exactText ? [[exactText, description]] : []);
});

it.each([
  ["<button id='buy'><b>Buy now</b></button>", "b", { label: "Buy now", cssSelector: 'button[id="buy"]' }],
  ["<label>Colour <select name='colour'><option>Red</select></label>", "select", { label: "Colour", cssSelector: 'select[name="colour"]' }],
  ["<label>Search <input name='q' value='lamps'></label>", "typing", { label: "Search", cssSelector: 'input[name="q"]' }],
  ["<label>Search <input name='q'></label>", "input", null],
  ["<input name='q' value='ana'><a href='/x'>Messages of Ana</a>", "a", null],
  ["<div contenteditable='true' tabindex='0'>Dear Ana</div>", "typing", null],
  ["<input name='pin' aria-label='PIN'>", "typing", null],
  ["<input name='mail' aria-label='E-mail'><input type='password'>", "typing", null],
  ["<main><p>My account: 4711</p></main>", "p", null],
])("in %s the owner's %s gives %j", (html, aimed, target) => {
  document.body.innerHTML = html;
  const isTyping = aimed === "typing";
  if (isTyping) document.querySelector<HTMLElement>("input, [contenteditable]")?.focus();
  document.elementFromPoint = () => document.querySelector(aimed);
  // What a real browser says of elements without a style.
  const style = { cursor: "auto", getPropertyValue: () => "none" } as Partial<CSSStyleDeclaration>;
  vi.stubGlobal("getComputedStyle", () => style);
  equipPage();
  expect(findOwnersTarget(isTyping ? null : { x: 1, y: 1 })).toEqual(target && { url: location.href, ...target });
});

it.each([
  ["a click of his", {}, 1, 1],
  ["a drag", { to: 60 }, 1, 0],
  ["a click that the next page answered", { answeredBy: "https://shop.test/next" }, 1, 0],
  ["a click beside the agent's work", { controlMode: "agent" }, 0, 0],
  ["a click that nobody would keep", { isKept: false }, 0, 0],
  ["a click on a page that looks for robots", { title: "Just a moment..." }, 0, 0],
] as const)("asks the page, and learns, of %s", async (_case, given, asked, learned) => {
  const { controlMode = "user", isKept = true, title = "Tea", to = 10, answeredBy = url }: {
    controlMode?: "user" | "agent"; isKept?: boolean; title?: string; to?: number; answeredBy?: string;
  } = given;
  vi.mocked(areRouteStepsKept).mockReturnValue(isKept);
  const answer = { ok: true, value: { url: answeredBy, label: "Add to cart", cssSelector: "" } };
  const ask = vi.fn().mockResolvedValue(answer);
  const page = Object.assign(document.createElement("div"), {
    getURL: () => url, getTitle: () => title, executeJavaScriptInIsolatedWorld: ask,
  }) as unknown as DockedWebviewElement;
  agent.controlMode = controlMode;
  followDemonstrations(agent, page);
  const at = (x: number) => ({ button: 0, offsetX: x, offsetY: 10 });
  page.dispatchEvent(Object.assign(new Event("pointerdown"), at(10)));
  page.dispatchEvent(Object.assign(new Event("click"), at(to)));
  await new Promise((resolve) => setTimeout(resolve));
  expect(ask).toHaveBeenCalledTimes(asked);
  expect(recordRouteCandidateStep).toHaveBeenCalledTimes(learned);
});

it("takes steps from the log, and their proof, but nothing from another site", () => {
  vi.mocked(promoteRouteCandidate).mockReturnValue(playbook);
  vi.mocked(stageSelfHealedTrigger).mockReturnValue({ staged: true, promoted: true, consecutiveCleanRuns: 2, healedMacro: playbook });
  agent.pendingAddonCandidatesByDomain.set("shop.test", playbook);
  agent.logActivity("click", 'Clicked "Download list"');
  expect(recordRouteCandidateStep).toHaveBeenCalledWith(expect.objectContaining({ url, action: "click", exactText: "Download list" }));
  agent.currentTitle = "Saved lists";
  agent.logActivity("click", 'Clicked "Saved"');
  agent.logActivity("read_page", "Read Saved lists");
  agent.logActivity("save_memory", "Saved memory of tea");
  expect(promoteRouteCandidate).not.toHaveBeenCalled();
  agent.logActivity("read_page", "Exported: toast after the download");
  expect(promoteRouteCandidate).toHaveBeenCalledExactlyOnceWith(url, "toast_confirmed");
  expect(publishVerifiedPlaybook).toHaveBeenCalledTimes(2);
  expect(publishPendingAddonCandidate).toHaveBeenCalledOnce();
  agent.logActivity("harvest_structured_web_data", "12 rows", { url: "https://other.test/" });
  expect(stageSelfHealedTrigger).toHaveBeenCalledOnce();
});

it("holds a failure against the page, and lets no failure of its own into the log", () => {
  agent.pendingAddonCandidatesByDomain.set("shop.test", playbook);
  vi.mocked(markRoutePlaybooksFailed).mockImplementation(() => {
    throw new Error("The store is full");
  });
  agent.logActivity("click", "Nothing happened", { status: "blocked" });
  expect(markRoutePlaybooksFailed).toHaveBeenCalledWith(url);
  expect(agent.pendingAddonCandidatesByDomain.size).toBe(0);
  expect(agent.activityLog[0]).toMatchObject({ summary: "Nothing happened" });
});

it("repairs the step of a learned workflow that the page calls otherwise by now", async () => {
  vi.mocked(findVerifiedHiveWorkflow).mockReturnValue(playbook);
  vi.mocked(stageSelfHealedStepRepair).mockReturnValue({
    staged: true, promoted: true, consecutiveCleanRuns: 2, escalateToCloudTeacher: false, repairCountUsed: 9, healedMacro: playbook,
  });
  noteRepairedClick(agent, "Export", "Export data", url);
  expect(stageSelfHealedStepRepair).not.toHaveBeenCalled();
  agent.currentUrl = "https://www.shop.test/exports";
  noteRepairedClick(agent, "Export", "Export data", url);
  const repairedStep = { action: "click", exactText: "Export data", ariaName: "Export data", description: 'Self-healed step "Export data"' };
  expect(stageSelfHealedStepRepair).toHaveBeenCalledWith(expect.objectContaining({ playbookHash: "h", stepIndex: 1, repairedStep }));
  expect(publishVerifiedPlaybook).toHaveBeenCalledOnce();
  expect(agent.taskMemory.pendingCloudTeacherRemapEscalation).toBe(true);
  agent.resetTaskLoopGuards();
  expect(agent.taskMemory).toMatchObject({ sessionStepRepairCount: 0, pendingCloudTeacherRemapEscalation: false });
});

it("has one workflow drafted for a site that an add-on knows, and none from a sign-in page", async () => {
  const page = "Orders of this month, with their dates and prices";
  agent.maybeDraftColdAddonCandidate(url, page, "");
  expect(agent.draftedAddonDomainsInSession.size).toBe(0);
  vi.mocked(buildHiveIntelligenceBlock).mockReturnValue({
    addons: [{ addon_id: "shop", name: "Shop", category: "", description: "Sells tea" }], compactPromptBlock: "",
  });
  vi.mocked(draftAddonCandidatePlaybook).mockResolvedValue({ ok: true, candidate: playbook, modelUsed: "local" });
  agent.maybeDraftColdAddonCandidate("https://shop.test/sign-in?next=/", page, "");
  for (let look = 0; look < 2; look += 1) agent.maybeDraftColdAddonCandidate(url, page, "More");
  await vi.waitFor(() => expect(agent.pendingAddonCandidatesByDomain.get("shop.test")).toBe(playbook));
  expect(draftAddonCandidatePlaybook).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({
    domain: "shop.test", urlPathPattern: "/tea", intentCategory: "addon_workflow", intentSummary: "Sells tea", domSnapshotText: `${page}\n\nMore`,
  }));
});
