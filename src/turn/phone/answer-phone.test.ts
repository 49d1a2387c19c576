// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it, vi } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { setDirectorStage } from "#projects/director/report/director-records.ts";
import { missionAnswerSchema, type PhoneDecision } from "#workbench/mission/phone/phone-mission.ts";
import { sendChatMessage } from "../send-chat-message.ts";
import { answerPhone } from "./answer-phone.ts";

vi.mock("../send-chat-message.ts");

const askMission = async (known = "") => missionAnswerSchema.parse(await answerPhone("mission", { known }));
const decide = (decision: PhoneDecision) => answerPhone("owners-decision", decision);

it("takes the owner's yes for the plan that he has read, once, and for no other version", async () => {
  const begun = vi.fn();
  onWindowEvent("daravor-execute-approved-plan", begun);
  const companyEntityId = companyOnScreen.getState();
  const save = (markdown: string) => upsertPlanArtifact({ planId: "move", sessionId: "chat", companyEntityId, markdown });
  await save("# Payroll\n\nMove the payroll.\n\n- [ ] Ask the accountant");
  const { mission, stamp } = await askMission();
  const [read] = mission?.plans ?? [];
  expect(read).toMatchObject({ planId: "move", title: "Payroll", version: 1 });
  expect((await askMission(stamp)).mission).toBeUndefined();

  await save("# Payroll\n\nMove the payroll.\n\n- [ ] Ask the accountant\n- [ ] Sell the van");
  const plan = { planId: "move", companyEntityId, version: 1 };
  await expect(decide({ about: "plan", plan })).rejects.toThrow("has changed meanwhile");
  await expect(answerPhone("waiting-plan", plan)).rejects.toThrow("has changed meanwhile");
  const newest = (await askMission(stamp)).mission?.plans[0]?.version ?? 0;
  expect(newest).toBeGreaterThan(1);
  expect(await answerPhone("waiting-plan", { ...plan, version: newest })).toMatchObject({ markdown: expect.stringContaining("Sell the van") });
  expect(begun).not.toHaveBeenCalled();
  await decide({ about: "plan-change", plan: { ...plan, version: newest }, wish: "Keep the van" });
  expect(sendChatMessage).toHaveBeenCalledWith(expect.stringContaining("Keep the van"), undefined, expect.objectContaining({ hasTyped: true }));
  await decide({ about: "plan", plan: { ...plan, version: newest } });
  await expect(decide({ about: "plan", plan: { ...plan, version: newest } })).rejects.toThrow("doesn't wait");
  expect(begun).toHaveBeenCalledOnce();
});

it("takes nothing live that the phone hasn't shown as it is now", async () => {
  const yes = { about: "release", note: "", receipt: "", isOwnersHand: true } as const;
  await expect(decide({ ...yes, releaseId: "" })).rejects.toThrow("has changed meanwhile");
  setDirectorStage(dockedBrowserAgent.projectInfo, "awaiting_live_approval");
  await expect(decide({ ...yes, releaseId: "release_1" })).rejects.toThrow("has changed meanwhile");
  const { release } = (await askMission()).mission ?? {};
  // From here on, it is the studio's own way to take it live.
  await expect(decide({ ...yes, releaseId: release?.id ?? "" })).rejects.toThrow("No coding program is connected");
});
