// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it, vi } from "vitest";
import { completeMission, syncMissionChecklist } from "#conversation/ledger/mission-checklist.ts";
import { addSessionConstraint, changeMissionLedger, forgetMissionLedger, getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { upsertPlanArtifact } from "../changes/save-plan.ts";
import { fetchPlanArtifact } from "../fetch-plan.ts";
import { followMissions, stepsLeftInPlan } from "./follow-missions.ts";

it("ticks a step of a very long plan without holding up the studio", async () => {
  const end = followMissions();
  // Joins 25,000 open steps into one markdown text, so each pass over the checklist has that many
  // items to match.
  const markdown = `# Long\n\n${Array.from({ length: 25_000 }, (_, index) => `- [ ] Step ${index + 1}`).join("\n")}\n`;
  const saved = await upsertPlanArtifact({ sessionId: "chat", markdown, createNewSeparatePlan: true });
  const planId = saved.ok ? saved.summary.planId : expect.fail(saved.reason);
  syncMissionChecklist("chat", [], "plan_step_24999", "done");
  // Taken after the plan is saved and the step ticked, so that mainly the hand-over into the plan
  // is measured, with the polling.
  const start = process.cpuUsage();
  // Ending takes over the collected steps at once instead of after the 250 ms timer. The plan
  // itself changes later, hence the wait.
  end();
  await vi.waitUntil(async () => (await fetchPlanArtifact(planId))?.completedSteps === 1);
  // `cpuUsage` counts microseconds, so the limit is 6000 ms of user CPU time.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(6000);
});

it("adds the steps of a plan to what the ledger of a closed chat holds", async () => {
  const chat = { id: "closed", title: "", botId: "", createdAt: 1, updatedAt: 2, provider: "", model: "" };
  addSessionConstraint("closed", "No calls");
  const { mode: _, scopeLockLabel: __, ...missionLedger } = getMissionLedger("closed");
  // From here the constraint lives only in the copy that the archive hands out, so finding it in
  // the ledger later proves that it was loaded and not overwritten by the steps.
  forgetMissionLedger("closed");
  chatStore.updateSessions(() => [chat]);
  setShellBridge({ chatArchiveLoadSessions: async () => [{ ...chat, missionLedger, messages: [] }] } as unknown as ShellBridge);
  await upsertPlanArtifact({ sessionId: "closed", markdown: "# Tea\n\n- [ ] Buy\n", createNewSeparatePlan: true });
  await vi.waitFor(() => expect(getMissionLedger("closed")).toMatchObject({ hardConstraints: ["No calls"], missionChecklist: [{ label: "Buy" }] }));
  setShellBridge(null);
});

it("leaves open what the model has left, once it ticks steps one by one", async () => {
  const end = followMissions();
  const saved = await upsertPlanArtifact({ sessionId: "tea", markdown: "# Tea\n\n- [ ] Choose\n- [ ] Buy\n- [ ] Pour\n", createNewSeparatePlan: true });
  const planId = saved.ok ? saved.summary.planId : expect.fail(saved.reason);
  // `stepsLeftInPlan` gives an empty list unless the goal names the plan's id.
  changeMissionLedger("tea", (ledger) => ({ ...ledger, goalSummary: `Execute the plan (id: ${planId})` }));
  syncMissionChecklist("tea", [], "Choose", "done");
  expect(stepsLeftInPlan("tea")).toEqual(["Buy", "Pour"]);
  // Must come before `end()`, which stops listening. "Choose" was ticked by itself, so the steps
  // that only the end of the task closes stay open in the plan: 1 completed, not 3.
  completeMission("tea", "Chosen. The rest waits for Ana.");
  end();
  await vi.waitFor(async () => expect((await fetchPlanArtifact(planId))?.completedSteps).toBe(1));
});
