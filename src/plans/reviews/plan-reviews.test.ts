// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { webAiFollowUp } from "#platform/ports.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { startModelServers, type ModelServers } from "../../../tests/world/models/model-servers.ts";
import { togglePlanStep } from "../store/changes/owners-changes.ts";
import { redoPlanRevision, undoPlanRevision } from "../store/changes/plan-history.ts";
import { upsertPlanArtifact } from "../store/changes/save-plan.ts";
import { fetchPlanArtifact } from "../store/fetch-plan.ts";
import { companyOnScreen } from "../store/plan-company.ts";
import { askArchitect } from "./ask-architect.ts";
import { requestPlanAudit } from "./plan-audit.ts";
import { applyCritiqueToBlueprint } from "./plan-critique.ts";
import { focusArchitectReview, getArchitectReviewFullText } from "./records/review-reading.ts";
import { completeArchitectReview, startArchitectReview, startReviews } from "./records/review-runs.ts";
import { reviewsState } from "./records/review-state.ts";
import type { RunArchitectReviewOptions } from "./review-types.ts";
import { runArchitectReview } from "./run-architect-review.ts";
import { runningReviewWork, stopReviewWork } from "./running-work.ts";

vi.mock("#settings/settings-store.ts", { spy: true });

let world: ModelServers;
let stop = () => {};
const companyEntityId = companyOnScreen.getState();
beforeEach(async () => {
  localStorage.clear();
  world = await startModelServers();
  settle({ strictLocalOnlyMode: false });
  stop = startReviews();
});
afterEach(async () => {
  stop();
  setShellBridge(null);
  await world.close();
});

function settle(changes: Partial<AppSettings>): void {
  const own = { apiKey: "key", baseUrl: world.addresses.openai, defaultModel: "gpt-5.4" };
  vi.mocked(loadSettings).mockReturnValue({ ...defaultSettings, providers: { ...defaultSettings.providers, openai: own }, ...changes });
}

const review = (changes: Partial<RunArchitectReviewOptions> = {}) =>
  runArchitectReview({
    mode: "code_diff_audit", settings: loadSettings(), sessionId: "chat", goalSummary: "Mend the cart", dynamicPayload: "+ one line", ...changes,
  });
const recordOf = (reviewId = "") => reviewsState.getState().reviews.find((record) => record.reviewId === reviewId);
const lastPrompt = () => JSON.stringify(world.script.requests.at(-1)?.body).replaceAll("\\n", "\n");

it("sends the files first, in their order, without secrets, and no more than fits", async () => {
  world.script.say("<think>Hm.</think>VERDICT: APPROVED");
  const answer = await review({
    referenceFiles: [
      { path: ".\\src\\b.ts", content: "b ".repeat(20_000) },
      { path: "a.ts", content: "const token = 'sk-ant-REDACTED';\r\n" },
      { path: "empty.ts", content: " " },
    ],
    dynamicPayload: `begin ${"x".repeat(90_000)} end`,
  });
  expect(answer).toMatchObject({ ok: true, provider: "openai", model: "gpt-5.4", text: "VERDICT: APPROVED", missionCallCount: 1 });
  const prompt = lastPrompt();
  const places = ["FILE: a.ts ---", "FILE: src/b.ts ---", "[reference middle", "CHECKPOINT: CODE_DIFF_AUDIT", "MISSION GOAL: Mend the cart", "begin x", "[dynamic middle", "x end", "REVIEW REQUEST: Start line 1"];
  const found = places.map((words) => prompt.indexOf(words));
  expect(found).toEqual(found.toSorted((one, other) => one - other));
  expect(found[0]).toBeGreaterThan(0);
  expect(prompt).not.toMatch(/api03|empty\.ts/);
});

it("a refused key is one sentence, and the next try goes on in the same review", async () => {
  world.script.fail(401, "Wrong key").say("VERDICT: WARNINGS\n- Lock the row first");
  const refused = await review();
  expect(refused).toMatchObject({ ok: false, error: "OpenAI: Wrong key" });
  expect(recordOf(refused.reviewId)).toMatchObject({ status: "error", errorText: "OpenAI: Wrong key" });
  expect(await review({ reviewIdOverride: refused.reviewId })).toMatchObject({ ok: true, reviewId: refused.reviewId });
  expect(recordOf(refused.reviewId)).toMatchObject({ status: "completed", topBullets: ["Lock the row first"], promptTokens: 20, outputTokens: 7 });
});

it("ends the code that an answer breaks off in", async () => {
  world.script.say("VERDICT: WARNINGS\n```ts\nconst tea = 1;", { isCutShort: true });
  expect(await review()).toMatchObject({ text: expect.stringMatching(/const tea = 1;\n```\n\n\*The answer was longer/) });
});

it("stops with everything else, and keeps what had arrived", async () => {
  world.script.say("one two three four", { pauseMs: 200 });
  const running = review({ sessionId: "stopped" });
  await vi.waitUntil(() => Object.values(reviewsState.getState().streamingTextById).some((text) => text.startsWith("one")));
  stopReviewWork("another review");
  expect(runningReviewWork.getState()).toHaveLength(1);
  stopReviewWork();
  const { ok, reviewId = "" } = await running;
  expect(ok).toBe(false);
  expect(recordOf(reviewId)?.errorText).toBe("You stopped this review.");
  expect(await getArchitectReviewFullText(reviewId)).toMatch(/^one/);
});

it("asks a model no more than three times for one mission, unless the owner wants it", async () => {
  const ask = (changes = {}) => review({ sessionId: "often", ...changes });
  world.script.say("1").say("2").say("3").say("4");
  for (let call = 1; call <= 3; call += 1) expect(await ask()).toMatchObject({ missionCallCount: call });
  expect(await ask()).toMatchObject({ ok: false, error: expect.stringContaining("call cap reached") });
  expect(await ask({ explicitlyApproved: true })).toMatchObject({ missionCallCount: 4 });
});

it("a plan is reviewed with its notes and the project's files, and takes the critique over", async () => {
  const first = await upsertPlanArtifact({ companyEntityId, sessionId: "chat", title: "Checkout", markdown: "# Checkout\n\n## Steps\n\n- [ ] Pay" });
  if (!first.ok) throw new Error(first.reason);
  const { planId } = first.summary;
  setShellBridge({
    webAiReadContextFiles: async () => ({ files: [
      { path: "package.json", content: "{}" }, { path: "__RECENT_GIT_LOG_STAT__.txt", content: "abc Add carts" },
    ] }),
    projectsWriteFile: async () => ({ ok: true, files: [] }),
  } as Partial<ShellBridge> as ShellBridge);
  const long = `Lock the row before the payment ${"is taken ".repeat(20)}`.trim();
  world.script.say(`VERDICT: CRITICAL\n- ${long}\n  - Fix: lock it first\n- Name a timeout\n- Log each refund\n- Send a receipt`);
  const audit = await requestPlanAudit({ planId, companyEntityId, version: 9, cwd: "/work/tea", thinkingLevel: "high" });
  expect(audit).toMatchObject({ ok: true });
  const record = recordOf(audit.reviewId);
  expect(record).toMatchObject({
    verdict: "critical", title: "Plan v1 Review (HIGH) — Checkout", savedFilePath: `/work/tea/.daravor/reviews/${audit.reviewId}.md`,
  });
  expect(lastPrompt()).toMatch(/FILE: package\.json[\s\S]*GIT COMMITS[^\n]*\nabc Add carts\n\nBLUEPRINT UNDER REVIEW: Checkout \(Plan v1\)/);

  const diffs = vi.fn();
  const endListening = onWindowEvent("daravor-plan-show-diff", diffs);
  // The owner has turned to another plan meanwhile.
  await upsertPlanArtifact({ companyEntityId, createNewSeparatePlan: true, markdown: "# Website\n\n- [ ] Paint it" });
  const applied = await applyCritiqueToBlueprint({
    reviewId: audit.reviewId ?? "", planId, companyEntityId, sessionId: "chat", verdict: "critical", providerLabel: "openai/gpt-5.4",
    fullCritiqueMarkdown: await getArchitectReviewFullText(audit.reviewId ?? ""),
  });
  expect(applied).toMatchObject({ ok: true, newVersion: 2 });
  const text = (await fetchPlanArtifact(planId, companyEntityId))?.revisions.at(-1)?.markdown;
  expect(text).toContain("- [ ] Pay");
  expect(text).toContain("Senior Architect Refinements (v2 • openai/gpt-5.4)");
  expect(text).toContain(`- ${long} Fix: lock it first\n`);
  expect(text).toContain(`- [ ] Incorporate Advisor adjustment: ${long}\n`);
  expect(text).toContain("- [ ] Incorporate Advisor adjustment: Send a receipt");
  expect(recordOf(audit.reviewId)).toMatchObject({ applicationState: "in_plan", appliedPlanVersion: 2 });
  expect(diffs).toHaveBeenCalledExactlyOnceWith({ planId, version: 2 });
  endListening();

  await undoPlanRevision({ planId, companyEntityId });
  expect(recordOf(audit.reviewId)).toMatchObject({ applicationState: "unapplied" });
  await redoPlanRevision({ planId, companyEntityId });
  expect(recordOf(audit.reviewId)).toMatchObject({ applicationState: "in_plan", appliedPlanVersion: 2 });
});

it("a critique begins a plan where there is none, and what is found again is to be done again", async () => {
  const critique = {
    reviewId: "r", companyEntityId: "new_company", verdict: "warnings", providerLabel: "GEMINI Web",
    fullCritiqueMarkdown: "**VERDICT: WARNINGS**\nShort\nThe refunds are missing altogether.\nThe taxes are, too.",
  } as const;
  const applied = await applyCritiqueToBlueprint(critique);
  expect(applied).toMatchObject({ ok: true, newVersion: 1, plan: { title: "Architectural Blueprint" } });
  expect(applied.ok && applied.plan.revisions[0]?.checklist.map(({ label }) => label)).toEqual([
    "Incorporate Advisor adjustment: The refunds are missing altogether.",
    "Incorporate Advisor adjustment: The taxes are, too.",
  ]);

  expect(await applyCritiqueToBlueprint(critique)).toEqual({ ok: false, reason: "The plan has these points already." });

  const planId = applied.ok ? applied.plan.planId : "";
  await togglePlanStep({ planId, companyEntityId: "new_company", stepId: "plan_step_1" });
  await applyCritiqueToBlueprint(critique);
  const steps = (await fetchPlanArtifact(planId, "new_company"))?.revisions.at(-1)?.checklist;
  expect(steps?.map(({ status }) => status)).toEqual(["done", "pending", "pending", "pending"]);
});

it("an AI chat is asked only where a cloud may be", async () => {
  const consult = vi.fn(async () => ({ ok: true, reviewId: "web" }));
  webAiFollowUp.fill(consult);
  const saved = await upsertPlanArtifact({ companyEntityId: "chat_company", projectPath: "/work/tea", markdown: "# Tea\n\nPay with 4111 1111 1111 1111" });
  const request = { planId: saved.ok ? saved.summary.planId : "", companyEntityId: "chat_company", preferredLane: "web_ai" } as const;
  expect(await requestPlanAudit(request)).toEqual({ ok: true, reviewId: "web" });
  expect(consult).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ projectPath: "/work/tea", priorContext: expect.stringContaining("[REDACTED_CARD_1]") }));
  settle({ strictLocalOnlyMode: true });
  expect(await requestPlanAudit(request)).toMatchObject({ ok: false, error: expect.stringContaining("local models only") });
  expect(await requestPlanAudit({ ...request, planId: "gone" })).toEqual({ ok: false, error: "Plan blueprint not found." });
  expect(consult).toHaveBeenCalledOnce();
});

function reviewed(title: string, fullText: string, companyEntityId?: string, planId?: string): string {
  const reviewId = startArchitectReview({ gate: "plan_audit", source: "web_ai", provider: "claude", model: "", title, companyEntityId, planId });
  completeArchitectReview(reviewId, { ok: fullText !== "", fullText });
  return reviewId;
}

it("asks with the last review that says something, over an API or in an AI chat, and nobody outside where that isn't allowed", async () => {
  reviewed("Sound", "VERDICT: APPROVED\n- All is well here");
  reviewed("Broken", "");
  await upsertPlanArtifact({ companyEntityId, sessionId: "chat", createNewSeparatePlan: true, markdown: "# Fair\n\n- [ ] Rent a tent" });
  settle({ planReviewSource: "openai" });
  world.script.say("VERDICT: APPROVED\nYes.");
  const answer = await askArchitect("Is it?");
  expect(answer).toMatchObject({ ok: true });
  expect(JSON.stringify(world.script.requests.at(-1)?.body)).toMatch(/PREVIOUS ARCHITECT REVIEW \(Sound\):.*All is well here.*Rent a tent.*USER FOLLOW-UP QUESTION: Is it\?/);
  expect(reviewsState.getState().reviews[0]).toMatchObject({ gate: "direct_followup", title: "Consultant Follow-Up — Is it?" });

  const askChat = vi.fn(async () => ({ ok: true }));
  webAiFollowUp.fill(askChat);
  reviewed("In a chat", "VERDICT: WARNINGS\n- Something is missing");
  settle({ planReviewSource: "web_ai" });
  await askArchitect("And now?");
  expect(askChat).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ providerHint: "claude", priorContext: expect.stringContaining("Something is missing") }));
  settle({ planReviewSource: "web_ai", strictLocalOnlyMode: true });
  expect(await askArchitect("And now?")).toMatchObject({ ok: false, error: expect.stringContaining("local models only") });
  expect(askChat).toHaveBeenCalledOnce();
});

it("tells the reviewer of one company's work nothing of another's", async () => {
  setShellBridge({ webAiReadContextFiles: async () => ({ files: [{ path: "package.json", content: "the studio's own code" }] }) } as unknown as ShellBridge);
  vi.spyOn(projectHub, "getActiveProject").mockReturnValue({ id: "p", name: "Studio", path: "/studio" } as ProjectRecord);
  reviewed("Of the studio", "VERDICT: WARNINGS\n- The studio leaks", companyOnScreen.getState());
  focusArchitectReview(reviewed("Of the tea shop", "", "tea_shop"));
  settle({ planReviewSource: "openai" });
  world.script.say("VERDICT: APPROVED\nYes.");
  expect(await askArchitect("Is it?")).toMatchObject({ ok: true });
  expect(JSON.stringify(world.script.requests.at(-1)?.body)).not.toMatch(/studio leaks|studio's own/);
  setShellBridge(null);
});

it("reads the files of the project whose plan is asked about", async () => {
  const saved = await upsertPlanArtifact({ companyEntityId, createNewSeparatePlan: true, projectPath: "/work/flyers", markdown: "# Flyers\n\n- [ ] Print them" });
  focusArchitectReview(reviewed("Of the flyers", "VERDICT: WARNINGS\n- Mind the colours", companyEntityId, saved.ok ? saved.summary.planId : ""));
  const webAiReadContextFiles = vi.fn(async () => ({ files: [] }));
  setShellBridge({ webAiReadContextFiles } as Partial<ShellBridge> as ShellBridge);
  settle({ planReviewSource: "openai" });
  world.script.say("VERDICT: APPROVED\nYes.");
  await askArchitect("Is it?");
  expect(webAiReadContextFiles).toHaveBeenCalledWith(expect.objectContaining({ projectPath: "/work/flyers" }));
});
