// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { SavedPlan, StoredPlan } from "#common/operations/plan-operations.ts";
import type { PlanChecklistItem, PlanRevision } from "#common/plans/plan-record.ts";
import { completeMission, syncMissionChecklist } from "#conversation/ledger/mission-checklist.ts";
import { changeMissionLedger, forgetMissionLedger, getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { setTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { LostAnswerError } from "#platform/shell/shell-connection.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { startPlans } from "../start-plans.ts";
import { pagePlans } from "./archive/page-plans.ts";
import { planAfterSave, savedPlanOf } from "./archive/saved-plan.ts";
import { fetchWithCopy, followOtherWindows } from "./change-plan.ts";
import { asksForOwnPlan } from "./changes/choose-plan.ts";
import { mergePlanArtifacts } from "./changes/merge-plans.ts";
import {
  addPlanComment, approvePlanArtifact, completePlanArtifact, deletePlanArtifact, removePlanComment, setPlanStepStatus, togglePlanStep,
} from "./changes/owners-changes.ts";
import { redoPlanRevision, undoPlanRevision } from "./changes/plan-history.ts";
import { patchPlanArtifact, upsertPlanArtifact } from "./changes/save-plan.ts";
import { fetchAnew, fetchPlanArtifact, forgetPlan } from "./fetch-plan.ts";
import { followMissions } from "./missions/follow-missions.ts";
import { companyOfProject } from "./plan-company.ts";
import { stepsAtWork } from "./plan-origins.ts";
import { buildActiveBlueprintPromptBlock, findActivePlanForSession, keepPlanInRequest } from "./plan-prompt.ts";
import { headOf, withSteps } from "./plan-revision.ts";
import {
  getPlansWorkspaceSnapshot, listPlan, loadPlansForCompany, markPlansSeen, plansState, selectPlan, setPlansCompany, unlistPlan,
} from "./plan-store.ts";
import type { PlanChangeResult, PlanUpsertRequest } from "./plan-types.ts";

const checkout = "# Checkout\n\n## Goal\n\nSell more tea.\n\n## Steps\n\n- [ ] Compare providers\n- [ ] Build the form\n";
let company = "";
let count = 0;

async function done<Result extends PlanChangeResult>(result: Promise<Result>): Promise<Extract<Result, { ok: true }>> {
  const answer = await result;
  if (!answer.ok) throw new Error(answer.reason);
  return answer as Extract<Result, { ok: true }>;
}
const save = (request: Partial<PlanUpsertRequest> = {}) => done(upsertPlanArtifact({ sessionId: "chat", markdown: checkout, ...request }));
const marks = async (planId: string) => headOf(await fetchPlanArtifact(planId))?.checklist.map(({ status }) => status).join();

beforeEach(async () => {
  company = `company_${++count}`;
  forgetMissionLedger("chat");
  const reply = { id: "a", role: "assistant" as const, content: "", timestamp: 0 };
  chatStore.updateSessions(() =>
    [{ id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [reply], provider: "", model: "" }]);
  await setPlansCompany(company);
});

it("keeps every version: what the agent leaves out comes back, the owner's text stands as written", async () => {
  const first = await save();
  expect(first.summary).toMatchObject({ version: 1, title: "Checkout", totalSteps: 2, status: "approved", companyEntityId: company });
  expect(headOf(first.fullPlan)).toMatchObject({ changeSummary: "Initial blueprint v1", receipt: { modeUsed: "initial", addedSections: ["Goal", "Steps"] } });

  const { fullPlan } = await save({ markdown: "# Checkout\n\n## Rollback\n\nSwitch it off.\n" });
  expect(headOf(fullPlan)?.markdown).toMatch(/Sell more tea[^]*Switch it off|Switch it off[^]*Sell more tea/);
  const edited = await save({ source: "user_edit", planId: first.summary.planId, markdown: "# Tea shop\n\n## Goal\n\nSell tea.\n" });
  expect(headOf(edited.fullPlan)).toMatchObject({
    version: 3, title: "Tea shop", changeSummary: "Edited by user -> v3", markdown: "# Tea shop\n\n## Goal\n\nSell tea.\n",
  });
  await save({ markdown: "# Checkout\n\n## Costs\n\nNone.\n" });

  expect(await undoPlanRevision({ targetVersion: 4 })).toEqual({ ok: false, reason: 'Revision v4 is not an earlier revision of "Checkout" (current head: v4).' });
  expect(await undoPlanRevision({ targetVersion: 2 })).toMatchObject({ undoneFromVersion: 4, restoredToVersion: 2, summary: { canRedo: true } });
  expect(await redoPlanRevision()).toMatchObject({ restoredVersion: 3, fullPlan: { undoneRevisions: [{ version: 4 }] } });
  await addPlanComment({ planId: first.summary.planId, comment: "Too dear" });
  await undoPlanRevision();
  const { fullPlan: next } = await save();
  expect(next).toMatchObject({ version: 3, undoneRevisions: [], revisions: [{}, {}, { version: 3, comments: [{ comment: "Too dear" }] }] });
  expect(await redoPlanRevision()).toEqual({ ok: false, reason: "Nothing in the Undo stack to redo." });
});

describe("a save goes", () => {
  it("to the open plan, also when it names a closed one", async () => {
    const closed = await save();
    for (const stepId of ["plan_step_1", "plan_step_2"]) await togglePlanStep({ planId: closed.summary.planId, stepId });
    const open = await save({ createNewSeparatePlan: true });
    expect((await save({ planId: closed.summary.planId })).summary).toMatchObject({ planId: open.summary.planId, version: 2 });
    expect((await save({ planId: "../../etc" })).summary.version).toBe(3);
  });

  it("to the plan that it changes, though all of it is done", async () => {
    const { summary: { planId } } = await save();
    for (const stepId of ["plan_step_1", "plan_step_2"]) await togglePlanStep({ planId, stepId });
    const change = { sessionId: "chat", checklistUpdates: [{ label: "Print flyers", status: "pending" as const }] };
    expect((await done(patchPlanArtifact(change))).summary).toMatchObject({ planId, status: "in_progress", completedSteps: 2, totalSteps: 3 });
    await togglePlanStep({ planId, stepId: "plan_step_3" });
    expect((await done(patchPlanArtifact({ ...change, title: "Returns" }))).summary).toMatchObject({ version: 1, totalSteps: 1 });
  });

  it("to the plan that its task has just done, but not to that of an earlier task", async () => {
    setTaskAtWork({ sessionId: "chat", ownersWords: "" } as TaskFacts);
    const { summary: { planId } } = await save();
    for (const stepId of ["plan_step_1", "plan_step_2"]) await togglePlanStep({ planId, stepId });
    expect((await save()).summary).toMatchObject({ planId, version: 2, completedSteps: 2 });
    setTaskAtWork({ sessionId: "chat", ownersWords: "" } as TaskFacts);
    expect((await save()).summary.planId).not.toBe(planId);
    setTaskAtWork(null);
  });

  it("to a new plan once the company has completed one, but not what the owner writes", async () => {
    const { summary: { planId } } = await save();
    expect(await completePlanArtifact({ planId })).toMatchObject({ summary: { status: "completed", completedSteps: 2 } });
    expect(plansState.getState()).toMatchObject({ isUnlockedForNewPlan: true, activePlanId: null, shownPlanId: planId });
    expect((await save({ source: "user_edit", planId })).summary).toMatchObject({ planId, version: 2 });
    await completePlanArtifact({ planId });
    const next = await done(patchPlanArtifact({ planId, title: "Returns", operations: [{ heading: "## Goal", content: "Take tea back." }] }));
    expect(next.summary).toMatchObject({ version: 1, title: "Returns" });
    expect(next.summary.planId).not.toBe(planId);
    expect(plansState.getState()).toMatchObject({ isUnlockedForNewPlan: false, activePlanId: next.summary.planId, plans: [{}, {}] });
  });

  it("to the open plan that it names, though another one of the company was completed", async () => {
    const garden = (await save({ markdown: "# Garden\n\n- [ ] Dig\n" })).summary;
    const { planId } = (await save({ createNewSeparatePlan: true })).summary;
    await completePlanArtifact({ planId });
    expect(["chat", "another chat"].map((sessionId) => findActivePlanForSession(sessionId)?.title)).toEqual(["Garden", undefined]);
    const written = { planId: garden.planId, markdown: "", companyEntityId: company, sessionId: "chat" };
    for (const said of ["Tick it off", "Tick it off, and write a separate plan for the market"]) expect(asksForOwnPlan(said, written, {} as TaskFacts)).toBe(false);
    const ticked = patchPlanArtifact({ planId: garden.planId, sessionId: "chat", checklistUpdates: [{ label: "Dig", status: "done" }] });
    expect((await done(ticked)).summary).toMatchObject({ planId: garden.planId, version: 2, completedSteps: 1 });
  });
});

it("goes on with a plan that the owner has opened again, though he had called it completed", async () => {
  const { planId } = (await save()).summary;
  await completePlanArtifact({ planId });
  await togglePlanStep({ planId, stepId: "plan_step_2" });
  expect((await save({ planId, markdown: `${checkout}- [ ] Send receipts\n` })).summary).toMatchObject({ planId, version: 2 });
});

it("merges two plans and their notes, and never one with itself", async () => {
  const target = await save();
  const source = await save({ createNewSeparatePlan: true, markdown: "# Returns\n\n## Refunds\n\nWithin a day.\n" });
  await addPlanComment({ planId: source.summary.planId, comment: " Ask the bank " });
  const request = { targetPlanId: target.summary.planId, sourcePlanId: source.summary.planId, deleteSourceAfterMerge: true };
  expect(await mergePlanArtifacts({ ...request, targetPlanId: source.summary.planId })).toEqual({ ok: false, reason: "Select two distinct plans to merge." });
  const { fullPlan } = await done(mergePlanArtifacts(request));
  expect(headOf(fullPlan)).toMatchObject({ version: 2, source: "plan_merge", comments: [{ comment: "Ask the bank", sectionHeading: "General" }] });
  expect(headOf(fullPlan)?.markdown).toContain("Within a day.");
  expect(plansState.getState().plans).toHaveLength(1);
});

it("sums up a mere list by the step that is next", async () => {
  const { summary: { planId, topBullets } } = await save({ markdown: "# Storm season\n\n- [ ] Check the saws\n- [ ] Hire a helper\n" });
  const { summary } = await done(togglePlanStep({ planId, stepId: "plan_step_1" }));
  expect([topBullets, summary.topBullets]).toEqual([["Check the saws"], ["Hire a helper"]]);
});

it("counts the owner's ticks and his yes", async () => {
  const { summary: { planId, status } } = await save({ markdown: "# Pay\n\n- [ ] Run the payroll\n" });
  const tick = async () => (await done(togglePlanStep({ planId, stepId: "plan_step_1" }))).summary.status;
  expect([status, await tick(), await tick()]).toEqual(["pending_approval", "completed", "pending_approval"]);
  // The owner has read another version.
  expect(await approvePlanArtifact({ planId, version: 2 })).toMatchObject({ ok: false });
  expect(await approvePlanArtifact({ planId })).toMatchObject({ summary: { status: "approved", requiresApproval: false, riskTier: "elevated", version: 1 } });
  await tick();
  // What he takes back in the text, and what the agent sets back, stays so.
  await save({ planId, source: "user_edit", markdown: "# Pay\n\n- [ ] Run the payroll\n" });
  expect(await marks(planId)).toBe("pending");
  await tick();
  await save({ planId, explicitlyApproved: true, createNewSeparatePlan: false, markdown: "# Pay\n\n- [ ] Run the payroll\n- [ ] Print it\n" });
  expect(await marks(planId)).toBe("done,pending");
  const patch = (status: "pending" | "done", label = "Run the payroll") => done(patchPlanArtifact({ planId, checklistUpdates: [{ label, status }] }));
  await patch("pending");
  expect(await marks(planId)).toBe("pending,pending");
  // Ticks need no new approval, new steps do.
  await approvePlanArtifact({ planId });
  expect((await patch("done")).summary).toMatchObject({ requiresApproval: false, status: "in_progress" });
  expect((await patch("pending", "Pay twice")).summary.status).toBe("pending_approval");
});

it("makes a change again on what another window has saved meanwhile", async () => {
  const { summary: { planId }, fullPlan } = await save();
  const stored = await fetchAnew({ planId, companyEntityId: company }) as StoredPlan;
  const steps = headOf(fullPlan)?.checklist ?? [];
  const revision = { ...fullPlan.revisions[0], checklist: [{ ...steps[0], id: "plan_step_1", label: "Ask Dana" }, { ...steps[0], id: "plan_step_2" }] };
  const theirs = { ...fullPlan, title: "Theirs", revisions: [revision] } as StoredPlan["plan"];
  expect(await pagePlans.plansSave(savedPlanOf(theirs, stored))).toMatchObject({ ok: true });

  const { fullPlan: both } = await done(togglePlanStep({ planId, stepId: "plan_step_1" }));
  expect(both.title).toBe("Theirs");
  expect(headOf(both)?.checklist).toMatchObject([{ label: "Ask Dana", status: "pending" }, { label: "Compare providers", status: "done" }]);
});

it("keeps what the owner has written into the plan's copy in his project, with the secrets that it lacks", async () => {
  const key = "sk-ant-api03-0123456789abcdef0123";
  const other = key.replace("0123", "9876");
  const { summary: { planId }, fullPlan } = await save({ markdown: `${checkout}- [ ] Deploy with ${key}\n- [ ] Test with ${other}\n` });
  let stored: StoredPlan = { plan: fullPlan, change: 1, written: `${checkout.replace("[ ] Compare", "[x] Compare")}- [ ] Deploy with [REDACTED_SECRET_1]\n- [x] Test with [REDACTED_SECRET_2]\n- [ ] Call Dana\n` };
  setShellBridge({
    ...pagePlans,
    plansGet: async () => ({ ok: true, stored }),
    plansSave: async (saved: SavedPlan) => {
      if (saved.takesIn !== stored.written) return { ok: false, isOutdated: true, error: "" };
      stored = { plan: planAfterSave(saved, stored.plan), change: stored.change + 1 };
      return { ok: true, change: stored.change };
    },
  } as unknown as ShellBridge);
  const { fullPlan: ticked } = await done(togglePlanStep({ planId, stepId: "plan_step_2" }));
  expect(ticked.revisions).toMatchObject([{ version: 1 }, { version: 2, source: "user_edit", changeSummary: "Edited in its file -> v2" }]);
  expect(headOf(ticked)?.checklist.map(({ label, status }) => `${label}: ${status}`)).toEqual(["Compare providers: done", "Build the form: done", `Deploy with ${key}: pending`, `Test with ${other}: done`, "Call Dana: pending"]);

  stored = { ...stored, written: "# Checkout\n\n- [ ] Only this\n" };
  expect(headOf(await fetchWithCopy({ planId, companyEntityId: company }))).toMatchObject({ version: 3, checklist: [{ label: "Only this" }] });
  setShellBridge(null);
});

it("takes over what another window saves, without fetching the plan again", async () => {
  const { summary, fullPlan } = await save();
  const theirs = { ...fullPlan.revisions[0], version: 2, markdown: "Theirs" } as PlanRevision;
  const saved = savedPlanOf({ ...fullPlan, revisions: [...fullPlan.revisions, theirs] }, { plan: fullPlan, change: 1 });
  const plansGet = vi.fn(pagePlans.plansGet);
  setShellBridge({ ...pagePlans, plansGet } as unknown as ShellBridge);
  const end = followOtherWindows();
  sendBroadcast("daravor_plans", { type: "plan_upsert", from: "another", summary: { ...summary, version: 2 }, saved });
  await vi.waitFor(async () => expect((await fetchPlanArtifact(summary.planId))?.revisions).toMatchObject([{ version: 1 }, { markdown: "Theirs" }]));
  expect(plansGet).not.toHaveBeenCalled();
  end();
  setShellBridge(null);
});

it.each(["before", "after"])("makes a change once when the host goes away %s it has written it", async (moment) => {
  const { summary: { planId } } = await save();
  const plansSave = vi.fn(pagePlans.plansSave).mockImplementationOnce(async (saved) => {
    if (moment === "after") await pagePlans.plansSave(saved);
    throw new LostAnswerError();
  });
  setShellBridge({ ...pagePlans, plansSave } as unknown as ShellBridge);
  const { fullPlan } = await done(addPlanComment({ planId, comment: "Ask Dana" }));
  expect(headOf(fullPlan)?.comments).toHaveLength(1);
  expect(headOf((await fetchAnew({ planId, companyEntityId: company }))?.plan)?.comments).toHaveLength(1);
  setShellBridge(null);
});

it("reports a save that the host refuses, and changes nothing", async () => {
  const { summary: { planId } } = await save();
  const refusal = { ok: false as const, isOutdated: false, error: "The disk is full." };
  setShellBridge({ ...pagePlans, plansSave: async () => refusal } as unknown as ShellBridge);
  expect(await togglePlanStep({ planId, stepId: "plan_step_1" })).toEqual({ ok: false, reason: "The disk is full." });
  setShellBridge(null);
  expect(await marks(planId)).toBe("pending,pending");
});

it("hands plans made without a host over to it, without their secrets", async () => {
  const { summary: { planId } } = await save({
    markdown: "# Bank\n\n## Pay with 4111 1111 1111 1111\n\n- [ ] Card 4111 1111 1111 1111\n",
  });
  const kept: StoredPlan[] = [];
  setShellBridge({
    plansList: async () => ({ ok: true, plans: [] }),
    plansGet: async () => ({ ok: true, stored: kept[0] ?? null }),
    plansSave: async (plan: { head: object; changed: object[] }) => {
      kept.push({ change: 1, plan: { ...plan.head, revisions: plan.changed, undoneRevisions: [] } } as unknown as StoredPlan);
      return { ok: true, change: 1 };
    },
    plansDelete: async () => {},
  } as unknown as ShellBridge);
  await loadPlansForCompany(company, { forceReload: true });
  setShellBridge(null);
  expect(JSON.stringify(kept)).toContain("Card [REDACTED_CARD_1]");
  expect(JSON.stringify(kept)).not.toContain("4111");
  expect((await pagePlans.plansGet({ planId, companyEntityId: company })).stored).toBeNull();
});

it("doesn't take plans that could not be fetched for none", async () => {
  const plansList = vi.fn(pagePlans.plansList).mockRejectedValueOnce(new Error("The disk is busy."));
  setShellBridge({ ...pagePlans, plansList } as unknown as ShellBridge);
  await loadPlansForCompany(company, { forceReload: true });
  expect(plansState.getState().areIncomplete).toBe(true);
  await loadPlansForCompany();
  expect(plansState.getState().areIncomplete).toBe(false);
  setShellBridge(null);
});

it("shows a plan's card under the newest reply, up to date, until the plan is deleted", async () => {
  const cards = () => findSession("chat")?.messages?.[0]?.planArtifacts;
  const { summary: { planId } } = await save({ displayMode: "inline" });
  expect([cards()?.length, plansState.getState().unreadCount > 0]).toEqual([1, true]);
  await togglePlanStep({ planId, stepId: "plan_step_1" });
  expect(cards()).toMatchObject([{ planId, completedSteps: 1 }]);
  const deletion = await deletePlanArtifact(planId);
  expect([cards(), plansState.getState().plans, await fetchPlanArtifact(planId)]).toEqual([undefined, [], null]);
  await (deletion.ok && deletion.restore());
  expect([cards()?.length, await marks(planId)]).toEqual([1, "done,pending"]);
});

describe("the mission of a chat", () => {
  it("ticks the steps that the agent reports, and no other", async () => {
    vi.useFakeTimers();
    const end = followMissions();
    const { summary: { planId } } = await save();
    const settle = () => vi.advanceTimersByTimeAsync(300);
    syncMissionChecklist("chat", [], "plan_step_1", "done");
    completeMission("chat", "Compared them.");
    await settle();
    expect(await marks(planId)).toBe("done,pending");

    // The mission follows the owner, so that it doesn't undo what he does.
    await togglePlanStep({ planId, stepId: "plan_step_1" });
    changeMissionLedger("chat", (ledger) => ({ ...ledger, goalSummary: `Do the plan ${planId}` }));
    await settle();
    expect([await marks(planId), getMissionLedger("chat").missionChecklist?.[0]?.status]).toEqual(["pending,pending", "pending"]);
    completeMission("chat", "All of it.");
    await settle();
    expect(await marks(planId)).toBe("done,done");
    end();
    vi.useRealTimers();
  });

  it("keeps no secret of a step, and knows it all the same", async () => {
    const end = followMissions();
    const key = "sk-ant-api03-0123456789abcdef0123";
    const { summary: { planId } } = await save({ markdown: `# Tea\n\n## With ${key}\n\n- [ ] Buy with ${key}${" and more".repeat(30)}\n- [ ] Brew\n` });
    expect(JSON.stringify(getMissionLedger("chat"))).toMatch(/Buy with \[REDACTED(?![^]*sk-ant)/);
    syncMissionChecklist("chat", [], `Buy with ${key}`, "done");
    end();
    await vi.waitFor(async () => expect(await marks(planId)).toBe("done,pending"));
  });

  it("leaves what the owner has ticked in another window", async () => {
    const end = followMissions();
    const { fullPlan } = await save();
    const [first, second] = headOf(fullPlan)?.checklist ?? [];
    const theirs = withSteps(fullPlan, [{ ...first, status: "done" }, second] as PlanChecklistItem[]);
    await pagePlans.plansSave(savedPlanOf(theirs, { plan: fullPlan, change: 1 }));
    await fetchAnew(fullPlan);
    syncMissionChecklist("chat", [], "plan_step_2", "in_progress");
    end();
    await vi.waitFor(async () => expect(await marks(fullPlan.planId)).toBe("done,in_progress"));
  });
});

it("keeps what the agent ticks while the owner writes", async () => {
  const { summary: { planId }, fullPlan } = await save({ markdown: "# Tea\n\n- [ ] Buy\n- [~] Brew\n- [ ] Drink\n" });
  const steps = headOf(fullPlan)?.checklist ?? [];
  for (const step of steps.slice(0, 2)) await setPlanStepStatus({ planId, step, status: "done" });
  const markdown = "# Tea\n\n- [ ] Boil water\n- [ ] Buy\n- [~] Brew\n- [x] Drink\n\n## Cakes\n\n- [ ] Buy\n";
  const edited = await save({ planId, source: "user_edit", markdown, stepsFound: steps });
  expect(headOf(edited.fullPlan)?.markdown).toBe("# Tea\n\n- [ ] Boil water\n- [x] Buy\n- [x] Brew\n- [x] Drink\n\n## Cakes\n\n- [ ] Buy\n");
});

it("doesn't put the agent's text over what the owner has written since the model was asked", async () => {
  const { summary: { planId } } = await save();
  keepPlanInRequest("chat", company);
  const markdown = checkout.replace("Compare providers", "Ask Ana");
  await save({ planId, source: "user_edit", markdown });
  const written = { sessionId: "chat", planId, markdown: `${checkout}- [ ] Ship it\n` };
  const patched = { ...written, operations: [{ heading: "Steps", content: "- [ ] Build the form" }] };
  for (const late of [upsertPlanArtifact(written), patchPlanArtifact(patched)]) expect(await late).toMatchObject({ ok: false, reason: expect.stringContaining("Version 2") });
  expect(headOf(await fetchPlanArtifact(planId))?.markdown).toBe(markdown);
  keepPlanInRequest("chat", company);
  expect((await upsertPlanArtifact(written)).ok).toBe(true);
});

it("neither brings a deleted plan back with what the agent still writes for it, nor puts that into another one", async () => {
  const other = await save({ markdown: "# Garden\n\n- [ ] Dig\n" });
  const { summary: { planId, title } } = await save({ createNewSeparatePlan: true });
  keepPlanInRequest("chat", company);
  const deletion = await deletePlanArtifact(planId);
  const operations = [{ heading: "Rollback", content: "Close again." }];
  for (const named of [{ planId }, { title }, {}]) expect((await patchPlanArtifact({ sessionId: "chat", operations, ...named })).ok).toBe(false);
  expect((await upsertPlanArtifact({ sessionId: "chat", markdown: checkout })).ok).toBe(false);
  expect(plansState.getState().plans.map((plan) => [plan.planId, plan.version])).toEqual([[other.summary.planId, 1]]);
  await (deletion.ok && deletion.restore());
  expect(headOf(await fetchPlanArtifact(planId))?.markdown).toBe(checkout);
});

it("keeps what is ticked in one version when the owner goes to another", async () => {
  const { summary: { planId } } = await save();
  await save({ planId, source: "user_edit", markdown: checkout.replace("## Steps\n", "## Steps\n\n- [ ] Ask Dana") });
  await togglePlanStep({ planId, stepId: "plan_step_2" });
  await save({ planId, source: "user_edit", markdown: "# Checkout\n\n- [x] Build the form\n" });
  const { fullPlan } = await done(undoPlanRevision({ targetVersion: 1 }));
  expect(headOf(fullPlan)?.markdown).toContain("- [x] Compare providers\n- [ ] Build the form");

  await togglePlanStep({ planId, stepId: "plan_step_1" });
  await togglePlanStep({ planId, stepId: "plan_step_2" });
  await redoPlanRevision();
  expect(await marks(planId)).toBe("pending,pending,done");
});

it("calls a plan completed only in a version whose steps are all done", async () => {
  const { summary: { planId } } = await save();
  const checklistUpdates = ["Compare providers", "Build the form"].map((label) => ({ label, status: "done" as const }));
  expect(await patchPlanArtifact({ planId, sessionId: "chat", checklistUpdates })).toMatchObject({ summary: { status: "completed" } });
  expect(await undoPlanRevision({ planId })).toMatchObject({ summary: { status: "approved" } });
  expect(await redoPlanRevision({ planId })).toMatchObject({ summary: { status: "completed" } });
});

it("tells the model of open steps and notes", async () => {
  const steps = Array.from({ length: 8 }, (_, index) => `- [${index === 1 ? "~" : " "}] Step ${index + 1}`).join("\n");
  const { summary: { planId } } = await save({ markdown: `# Tea\n\n${steps}\n` });
  for (const comment of ["a", "b", "c", "d", "e"]) await addPlanComment({ planId, sectionHeading: "Costs", comment });
  const block = buildActiveBlueprintPromptBlock("chat");
  expect(block.split("\n")).toHaveLength(12);
  expect(block).toContain(`[ACTIVE WORKSPACE BLUEPRINT — Tea (id: ${planId}, v1, status: approved, progress: 0/8)]`);
  expect(block).toContain("- [~] (plan_step_2) Step 2");
  expect(block).toContain('- [Costs]: "d"');
  forgetPlan({ planId, companyEntityId: company });
  expect(buildActiveBlueprintPromptBlock("chat").split("\n")).toHaveLength(1);

  const note = headOf(await fetchPlanArtifact(planId))?.comments[0]?.id ?? "";
  const { updatedAt } = getPlansWorkspaceSnapshot().plans[0] ?? {};
  expect(await removePlanComment({ planId, commentId: note })).toMatchObject({ summary: { updatedAt } });
  await completePlanArtifact({ planId });
  expect(buildActiveBlueprintPromptBlock("chat")).toBe("");
});

it("shows a plan of another company until the owner leaves its chat", async () => {
  const end = startPlans();
  const own = plansState.getState().activeCompanyEntityId;
  const { fullPlan } = await save();
  const theirs = { planId: "theirs", companyEntityId: `${company}_other` };
  await pagePlans.plansSave(savedPlanOf({ ...fullPlan, ...theirs }, null));
  selectPlan(theirs.planId, 1, theirs.companyEntityId);
  await vi.waitFor(() => expect(plansState.getState()).toMatchObject({ activeCompanyEntityId: theirs.companyEntityId, shownPlanId: "theirs" }));
  chatStore.setActiveSession("chat");
  expect(plansState.getState().activeCompanyEntityId).toBe(own);
  end();
});

it("keeps apart two companies' plans for which a model has thought up the same id", async () => {
  const other = `${company}_other`;
  for (const companyEntityId of [company, other]) {
    for (const step of ["Rent a room", "Invite guests"]) {
      await save({ planId: "launch", companyEntityId, markdown: `# Launch of ${companyEntityId}\n\n- [ ] ${step}\n`, source: "user_edit" });
    }
  }
  selectPlan("launch", 1, company);
  expect(plansState.getState().selectedVersionByPlanId).toEqual({ launch: 1 });
  await setPlansCompany(other);
  expect(plansState.getState()).toMatchObject({ shownPlanId: "launch", selectedVersionByPlanId: {} });

  const { planId } = (await save({ planId: "launch", companyEntityId: companyOfProject(null), createNewSeparatePlan: true, markdown: "# Fair\n\n- [ ] Book a stand\n" })).summary;
  setTaskAtWork({ sessionId: "chat", ownersWords: `Go on with the plan (id: ${planId})` } as TaskFacts);
  expect(stepsAtWork("chat")).toEqual(["[ ] Book a stand"]);
  setTaskAtWork(null);
});

it("calls a plan unread only while its company is on screen", async () => {
  await setPlansCompany(`${company}_other`);
  await save({ companyEntityId: company, displayMode: "inline" });
  expect(plansState.getState().unreadCount).toBe(0);
  markPlansSeen();
  await setPlansCompany(company);
  expect(plansState.getState().unreadCount).toBe(1);
});

it("turns to a plan of the chat's project, where its company has several", async () => {
  const end = startPlans();
  const projects = await Promise.all(["/site", "/app"].map((projectPath) => projectHub.upsertProjectFromIdentityLock({ companyName: company, projectName: projectPath, projectPath })));
  chatStore.updateSessions(([chat]) => [{ ...chat, id: "site", projectId: projects[0]?.id }, { ...chat, id: "app", projectId: projects[1]?.id }] as ListedChat[]);
  chatStore.setActiveSession("site");
  for (const projectPath of ["/app", "/site"]) await save({ sessionId: `earlier in ${projectPath}`, projectPath, markdown: `# ${projectPath}\n\n- [ ] Launch\n`, createNewSeparatePlan: true });
  chatStore.setActiveSession("app");
  await vi.waitFor(() => expect(findActivePlanForSession("app")?.title).toBe("/app"));
  expect(findActivePlanForSession("site")?.title).toBe("/site");
  end();
});

it("goes on with the next plan when another window has completed the one at work", async () => {
  const end = startPlans();
  const next = (await save()).summary;
  const completed = (await save({ createNewSeparatePlan: true })).summary;
  listPlan({ ...completed, status: "completed" });
  for (const unlocked of [[completed.companyEntityId], []]) {
    localStorage.setItem("daravor_plans_unlocked_v1", JSON.stringify(unlocked));
    dispatchEvent(new StorageEvent("storage", { key: "daravor_plans_unlocked_v1" }));
  }
  expect(plansState.getState().activePlanId).toBe(next.planId);
  end();
});

it("keeps the plans of two chats apart, whichever the owner reads while a task goes on", async () => {
  const [chat] = chatStore.getState().sessions;
  chatStore.updateSessions((chats) => [...chats, { ...chat, id: "kitchen" } as ListedChat]);
  const write = (sessionId: string, title: string, more: Partial<PlanUpsertRequest> = {}) => save({ sessionId, markdown: `# ${title}\n\n- [ ] Dig\n`, ...more });
  chatStore.setActiveSession("chat");
  const { summary: { planId } } = await write("chat", "Garden");
  chatStore.setActiveSession("kitchen");
  const { summary: kitchen } = await write("kitchen", "Kitchen", { createNewSeparatePlan: true });
  setTaskAtWork({ sessionId: "chat", ownersWords: "" } as TaskFacts);
  await write("chat", "Garden", { planId, markdown: "# Garden\n\n- [ ] Dig\n- [ ] Sow\n" });
  expect(plansState.getState().shownPlanId).toBe(kitchen.planId);
  expect(["chat", "kitchen"].map((sessionId) => findActivePlanForSession(sessionId)?.title)).toEqual(["Garden", "Kitchen"]);
  expect(await undoPlanRevision({ sessionId: "chat" })).toMatchObject({ restoredToVersion: 1, summary: { title: "Garden" } });
  expect(plansState.getState().shownPlanId).toBe(kitchen.planId);
  setTaskAtWork(null);

  // A second plan of the name, which is newer and on screen.
  await write("kitchen", "Garden", { createNewSeparatePlan: true });
  await redoPlanRevision({ planId });
  chatStore.setActiveSession("kitchen");
  expect(await undoPlanRevision({ sessionId: "chat", planId: "Garden" })).toMatchObject({ summary: { planId } });
});

it("shows another plan when the one on screen goes", async () => {
  const first = (await save()).summary;
  const second = (await save({ createNewSeparatePlan: true })).summary;
  selectPlan(second.planId, 1);
  unlistPlan(second);
  expect(plansState.getState()).toMatchObject({ activePlanId: first.planId, shownPlanId: first.planId });
});
