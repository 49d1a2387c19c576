// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";
import { publishRemoteClientContext } from "./publish-client-context.ts";

/**
 * Every plan has the same `updatedAt`, so time can't tell which is the newest; its place in the
 * chat has to.
 */
const plan = (planId: string, status: PlanSummary["status"], requiresApproval = true): PlanSummary => ({
  planId, status, requiresApproval, sessionId: "chat", companyEntityId: "", title: planId, version: 2, riskTier: "low",
  topBullets: ["One"], totalSteps: 4, completedSteps: 1, updatedAt: 0,
});
/**
 * The text doubles as the id, which keeps the steps of one bot apart.
 */
const step = (status: ChecklistStep["status"], text = ""): ChecklistStep => ({ id: text, step: text, verification: "", status });

it("tells the phone of projects, bots, and the plan that waits, whenever they change", async () => {
  // The spy only listens; the real method still runs.
  const publish = vi.spyOn(missionControlService, "updateRemoteClientContext");
  // Starts before there is a project, chat or bot, so what is expected below has to come from
  // following the changes.
  const stop = publishRemoteClientContext();
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Fern & Co", projectName: "Shop", projectPath: "/work/shop" });
  const message = { role: "assistant" as const, content: "", timestamp: 0 };
  // "newest" has to win: the approved plan in the last message no longer waits, "free" needs no
  // approval, and "first" and "older" stand before it.
  chatStore.updateSessions(() => [{
    id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, provider: "", model: "",
    messages: [
      { ...message, id: "m1", planArtifacts: [plan("older", "pending_approval")] },
      { ...message, id: "m2", planArtifacts: [plan("first", "draft"), plan("newest", "draft"), plan("free", "draft", false)] },
      { ...message, id: "m3", planArtifacts: [plan("approved", "approved")] },
    ],
  }]);
  // Three of four steps done make 75 percent, and the step in progress gives the active section.
  const bot = await botManager.programOrUpgradeBot({
    name: "Coder", shortDescription: "Writes code",
    autonomousChecklist: [step("done", "a"), step("done", "b"), step("done", "c"), step("in_progress", "Test it")],
  });

  // The last call has to hold everything together, whichever change set it off.
  const context = publish.mock.lastCall?.[0];
  expect(context?.availableProjects).toContainEqual(expect.objectContaining({ name: "Fern & Co · Shop", active: true }));
  expect(Object.values(context?.projectPathById ?? {})).toContain("/work/shop");
  expect(context?.swarmBots.find(({ id }) => id === bot.id)).toMatchObject({
    role: "Writes code", status: "coding", activeSection: "Test it", progressPct: 75,
  });
  // The 1/4 comes from the `completedSteps` and `totalSteps` that `plan` fills in.
  expect(context?.pendingPlanCard).toMatchObject({ planId: "newest", summary: "1/4 steps complete · Awaiting owner approval" });

  stop();
  // Forgets the calls so far, so that only one made after stopping can fail the test.
  publish.mockClear();
  await botManager.selectBot(bot.id);
  expect(publish).not.toHaveBeenCalled();
});
