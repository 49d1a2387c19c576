// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it, vi } from "vitest";
import { syncMissionChecklist } from "#conversation/ledger/mission-checklist.ts";
import { upsertPlanArtifact } from "../changes/save-plan.ts";
import { fetchPlanArtifact } from "../fetch-plan.ts";
import { followMissions } from "./follow-missions.ts";

it("ticks a step of a very long plan without holding up the studio", async () => {
  const end = followMissions();
  const markdown = `# Long\n\n${Array.from({ length: 25_000 }, (_, index) => `- [ ] Step ${index + 1}`).join("\n")}\n`;
  const saved = await upsertPlanArtifact({ sessionId: "chat", markdown, createNewSeparatePlan: true });
  const planId = saved.ok ? saved.summary.planId : expect.fail(saved.reason);
  syncMissionChecklist("chat", [], "plan_step_24999", "done");
  const start = process.cpuUsage();
  end();
  await vi.waitUntil(async () => (await fetchPlanArtifact(planId))?.completedSteps === 1);
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(6000);
});
